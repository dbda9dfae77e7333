// What does an exchange with the eight slaves of the simulated bus cost the cyclic task, the work of the slaves
// included? An empty cycle is the interrupt and the wake-ups of the two tasks.
#include "CECatMaster.h"
#include "CycleCost.h"
#include "Ratio.h"
#include "SimulatedMachine.h"

namespace {

constexpr int cRounds = 6; // of a second of each kind: the machine's mood changes

bool startMachine()
{
    Machine::prepare({}, 1);
    NCmdLine::sCmdLine.bEthercatMaster = true;
    if (startModules() != 0)
        return false;
    startCycle();
    return Machine::runUntil([] { return piCECatMaster->getState() == NECatMaster::eECM_Operating; });
}

} // namespace

int main()
{
    if (!startMachine())
        giveUp("The bus doesn't come up.");
    Cost empty, without, with;
    for (int round = 0; round < cRounds; ++round) {
        TG::psMachineData->MachineState = 0;
        empty.measureASecond();
        TG::psMachineData->MachineState = 1;
        NECatMaster::psAct->ECM_EXCHANGE_ACTIVE = 0;
        without.measureASecond();
        NECatMaster::psAct->ECM_EXCHANGE_ACTIVE = 1;
        with.measureASecond();
    }
    StartStop::DoShutDown();

    const double emptyCycle = empty.microseconds(empty.allTasks);
    const double exchange = with.microseconds(with.cyclicTask) - without.microseconds(without.cyclicTask);
    reportRatio({ "an exchange with 8 slaves", exchange }, { "an empty cycle", emptyCycle }, "us", 0.5);
}
