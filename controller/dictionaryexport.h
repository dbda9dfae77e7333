// The files that describe the controller's shared memory to other programs (`motionctl -create`).
#pragma once

namespace NShMem {

// The whole run: layout files and dictionary. 0, or eERR_CreateXMLFile when a file couldn't be written; the others are
// complete then.
int writeObjDictionary();
int writeBlockStructure(); // the layout files only

} // namespace NShMem
