/** Adds the sample company to Vite's development server. `SAMPLE=large npm start` creates many items and cases. */
import type { Plugin } from 'vite';
import { createCompany } from './company.ts';

export function company(): Plugin {
  return {
    name: 'sample-company',
    apply: 'serve',
    configureServer(server) {
      const { handle } = createCompany({ size: process.env.SAMPLE === 'large' ? 'large' : 'small' });
      server.middlewares.use((request, response, next) => {
        handle(request, response).then((isAnswered) => {
          if (!isAnswered) next();
        }, next);
      });
    },
  };
}
