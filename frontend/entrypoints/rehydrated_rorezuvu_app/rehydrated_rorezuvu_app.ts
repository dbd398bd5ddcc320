import '#core/dom_extension/dom_extension.ts';
import '../../Images/Images.ts';
import {RehydratingConnection} from '#core/sdk/rehydration/RehydratingConnection.ts';
import {setRehydratingConnection} from '#core/sdk/target/Connections.ts';
import {MainImpl} from '../main/MainImpl.ts';
import {register} from './registrations.ts';

register();
setRehydratingConnection(onConnectionLost => new RehydratingConnection(onConnectionLost));
new MainImpl();
