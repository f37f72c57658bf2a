/** The device on which the app runs. Some pages are different on a desktop. */

type PlatformName = 'Android' | 'iOS' | 'PC';

interface Device {
  readonly platform: PlatformName;
  /** Empty if the browser does not report the version of the operating system. */
  readonly version: string;
  readonly model: string;
}

const iosModels = ['iphone', 'ipad', 'ipod', 'macintosh'];

/** Reads the device from the browser's user agent. Every Mac counts as iOS, because an iPad can report to be a Mac. */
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
