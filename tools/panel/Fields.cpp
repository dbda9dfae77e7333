// A field has the name that it has in its structure.
#include "Fields.h"

#include "Fill.h"
#include "z7tBoard.h"
#include "z7tDrives.h"
#include "z7tEtherCatBus.h"

namespace {

template<typename Number>
Fields named(const char* name, std::atomic<Number>& value)
{
    return { { name, &value } };
}

template<size_t count>
Fields named(const char* name, std::atomic<u32> (&values)[count])
{
    Fields fields;
    for (size_t i = 0; i < count; ++i)
        fields.push_back({ fill("%1.%2", name, i), &values[i] });
    return fields;
}

Fields joined(std::initializer_list<Fields> lists)
{
    Fields all;
    for (const Fields& list : lists)
        all.insert(all.end(), list.begin(), list.end());
    return all;
}

} // namespace

#define FIELD(name) named(#name, panel.name)

Fields boardFields(int)
{
    SBoardPanel& panel = board_panel();
    return joined({ FIELD(inputs), FIELD(localInputs), FIELD(links), FIELD(interruptIsPulled), FIELD(zeroDataTelegrams),
                    FIELD(eepromStaysBusy), FIELD(unitEepromIsMissing), FIELD(optionBoardIsMissing),
                    FIELD(serialNumber), FIELD(outputs), FIELD(localOutputs) });
}

Fields driveFields(int slot)
{
    SDrivePanel& panel = board_drive(slot);
    return joined({ FIELD(position), FIELD(status), FIELD(jumps), FIELD(raiseFault), FIELD(isBlocked), FIELD(isSilent),
                    FIELD(losePiece), FIELD(negativeSwitch), FIELD(positiveSwitch), FIELD(camBegin), FIELD(camEnd),
                    FIELD(camInput), FIELD(firstZeroPulse), FIELD(zeroPulseGap), FIELD(isAbsolute), FIELD(longestStep),
                    FIELD(largestGain), FIELD(objects) });
}

Fields etherCatFields(int)
{
    SEtherCatPanel& panel = ethercat_panel();
    return joined({ FIELD(linkIsDown), FIELD(sensorSlot), FIELD(focusPosition) });
}

Fields slaveFields(int position)
{
    SEtherCatSlavePanel& panel = ethercat_panel().slaves[position];
    return joined({ FIELD(isPulled), FIELD(setting), FIELD(inputs), FIELD(outputs) });
}
