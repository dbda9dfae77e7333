// Reads and writes the objects of drives of the older family, over the service channel of the drive bus.
//
// The calls wait some cycles for the answer, so they are for the threads of the modules; several may use one drive.
// Their result is 0, the drive's code, cTransferFailed when it doesn't answer, or eERR_WrongParameterValue for a drive,
// object or size that can't be reached, and while the module doesn't run. A read that fails leaves its value unchanged.
#pragma once

#include "NVX2Block.h"
#include "vx2objects.h"

#include <initializer_list>

namespace NVX2 {

u32 initModule(void*);
void closeModule();

// Objects whose length and type the controller knows; the value is cut or extended to fit.
u32 getVX2Object(int drive, u16 object, i32& value);
u32 getVX2Object(int drive, u16 object, u32& value);
u32 getVX2Object(int drive, u16 object, i16& value);
u32 getVX2Object(int drive, u16 object, u16& value);
u32 setVX2Object(int drive, u16 object, i32 value);
u32 setVX2Object(int drive, u16 object, u32 value);
u32 setVX2Object(int drive, u16 object, i16 value);
u32 setVX2Object(int drive, u16 object, u16 value);

// Cut to fit, a value would be another one: what comes from a host or a file is asked about before the first write.
struct ObjectValue {
    EDriveObject object;
    i64 value;
};
bool allFit(std::initializer_list<ObjectValue> values);

// 1, 2 or 4 bytes of any object.
u32 getVX2ObjectBySize(int drive, u16 object, u16 size, void* value);
u32 setVX2ObjectBySize(int drive, u16 object, u16 size, const void* value);

// `length` bytes, of which `data` is the first, from byte `start` of the object on. The first failure ends it.
u32 setVX2ArrayObject(int drive, u16 object, u32 start, int length, const u8& data);

} // namespace NVX2
