import '#core/dom_extension/dom_extension.ts';
import '../../Images/Images.ts';
import {MainImpl} from '../main/MainImpl.ts';
import {register} from '../shell/shell.ts';

// The page opens no connection: the debugger that embeds it brings its own targets.
register();
new MainImpl();
