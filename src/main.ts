import { startApp } from './ui/start/startApp.ts';

void startApp();
