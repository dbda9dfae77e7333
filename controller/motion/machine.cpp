// The digital inputs and outputs, as bits of the words that are exchanged with the board.
#include "machine.h"

#include "errorcodes.h"
#include "fpga.h"
#include "sharedword.h"

namespace NMachine {

namespace {

bool exists(int bit)
{
    return bit >= 0 && bit / 32 < NFPGA::cDigitalWords;
}

u32 lowBits(int count)
{
    return ~0U >> (32 - static_cast<u32>(count)) % 32;
}

} // namespace

u32 MCMD_getInput(int bit, int count)
{
    if (!exists(bit))
        return 0;
    return __atomic_load_n(&NFPGA::psFPGA->DigitalIn[bit / 32], __ATOMIC_RELAXED) >> bit % 32 & lowBits(count);
}

u32 MCMD_setOutput(int bit, u32 value, int count)
{
    if (!exists(bit))
        return eERR_WrongParameterValue;
    const u32 field = lowBits(count) << bit % 32;
    SharedWord::changeBits(&NFPGA::psFPGA->DigitalOut[bit / 32], field, value << bit % 32 & field);
    return 0;
}

} // namespace NMachine
