/** What this device is. One build serves phones and desktop browsers, and some screens differ between them. */

type PlatformName = 'Android' | 'iOS' | 'PC';

interface Device {
  readonly platform: PlatformName;
  /** Version of the operating system, as far as the browser tells it; empty otherwise. */
  readonly version: string;
  readonly model: string;
}

const iosModels = ['iphone', 'ipad', 'ipod', 'macintosh'];

/** An iPad may present itself as a desktop Mac, so every Mac counts as iOS. */
function readDevice(userAgent: string): Device {
  const text = userAgent.toLowerCase();
  if (text.includes('android')) {
    const [, version = '', model = ''] = /android ([\d.]+)(?:; ([^;)]+))?/i.exec(userAgent) ?? [];
    return { platform: 'Android', version, model: model.replace(/ Build\/.*/, '') };
  }
  const model = iosModels.find((name) => text.includes(name));
  if (model) {
    const [, version = ''] = /os ([\d_]+) like/.exec(text) ?? [];
    return { platform: 'iOS', version: version.replaceAll('_', '.'), model };
  }
  return { platform: 'PC', version: '', model: '' };
}

export const device = readDevice(typeof navigator === 'undefined' ? '' : navigator.userAgent);
