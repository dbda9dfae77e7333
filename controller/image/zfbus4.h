// The images of the drive bus that the board exchanges with drives and IO nodes: area "ZFBUS4", four blocks.
#pragma once

#include "NTypes.h"
#include "drivebusrecords.h"

class CCreateObjectDictionary;

namespace NZfbus4 {

enum eBlockId : u32 {
    eBlock_DriveOut = 1,
    eBlock_DriveIn = 2,
    eBlock_IoIn = 3,
    eBlock_IoOut = 4,
};

// Valid from the start of the module to the end of the process.
extern void* ps;
extern u8* pAllDriveOut;
extern u8* pAllDriveIn;
extern u8* pIO_In;
extern u8* pIO_Out;

u32 initModule(void*);
void closeModule();

// Describes the four images in the dictionary; their indices are fixed. Only level 2 writes anything.
u32 writeObjectDictionary(int level, CCreateObjectDictionary* dictionary, u32 base);

} // namespace NZfbus4
