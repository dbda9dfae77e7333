// What does an exchange with the eight slaves of the simulated bus cost the cyclic task, the work of the slaves
// included? It should be at most half of an empty cycle, which is the interrupt and the wake-ups of the two tasks.
#include "CECatMaster.h"
#include "CycleCost.h"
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
    std::FILE* report = fdopen(dup(STDOUT_FILENO), "w");
    const bool isGood = std::freopen("/dev/null", "w", stdout) != nullptr && startMachine(); // the start is talkative
    Cost empty, without, with;
    for (int round = 0; round < cRounds && isGood; ++round) {
        TG::psMachineData->MachineState = 0;
        empty.measureASecond();
        TG::psMachineData->MachineState = 1;
        NECatMaster::psAct->ECM_EXCHANGE_ACTIVE = 0;
        without.measureASecond();
        NECatMaster::psAct->ECM_EXCHANGE_ACTIVE = 1;
        with.measureASecond();
    }
    StartStop::DoShutDown();
    if (!isGood) {
        std::fputs("The bus doesn't come up.\n", report);
        return 1;
    }

    const double emptyCycle = empty.microseconds(empty.allTasks);
    const double exchange = with.microseconds(with.cyclicTask) - without.microseconds(without.cyclicTask);
    std::fprintf(report, "%-28s %8.2f us\n", "an empty cycle", emptyCycle);
    std::fprintf(report, "%-28s %8.2f us\n", "an exchange with 8 slaves", exchange);
    std::fprintf(report, "%-28s %8.2f      (at most 0.5)\n", "exchange / empty cycle", exchange / emptyCycle);
}
