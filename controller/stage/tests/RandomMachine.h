// What the tests with random hosts draw, and the axes of their machines.
//
//   switch      cam       zero pulse          switch
//   ===|______|=====|_________|_________________|===
//      20     26    30        40                90  mm
#pragma once

#include "SimulatedStage.h"

#include <algorithm>
#include <random>

struct RandomMachine {
    static constexpr i32 cNegativeSwitch = 20 * cMillimetre, cCam = 28 * cMillimetre;
    static constexpr i32 cZeroPulse = 40 * cMillimetre, cPositiveSwitch = 90 * cMillimetre;
    static constexpr u8 cCamMethod = TG::eCAL_NokLimitSwitchN;

    std::mt19937 random;

    int drawFrom(int seed) // with the first of the environment
    {
        const char* first = std::getenv("FIRST_SEED");
        seed += first != nullptr ? std::atoi(first) : 0;
        random.seed(static_cast<u32>(seed));
        return seed;
    }
    int pick(size_t count) { return static_cast<int>(random() % count); }
    int between(int low, int high) { return low + pick(high - low + 1); }
    template<typename T>
    T oneOf(std::initializer_list<T> choice)
    {
        return choice.begin()[pick(choice.size())];
    }
    u8 anyHoming() { return oneOf<u8>({ TG::eCAL_LimitSwitchN, TG::eCAL_ZeroPulse, cCamMethod }); }

    template<typename T>
    static void set(int drive, const char* group, const char* key, T value)
    {
        SimulatedStage::setStageParameter(QString("DRIVE%1/%2").arg(drive).arg(group), key, value);
    }

    // The result is the true position that its homing finds.
    static i32 layOut(int drive, u8 method)
    {
        SDrivePanel& panel = Machine::axis(drive);
        panel.negativeSwitch = cNegativeSwitch;
        panel.camBegin = cCam - 2 * cMillimetre;
        panel.camEnd = cCam + 2 * cMillimetre;
        panel.zeroPulseGap = 0;
        panel.positiveSwitch = cPositiveSwitch;
        set(drive, "HOMING", "CAL_MODE", method);
        set(drive, "HOMING", "CAL_INPUT_NO", static_cast<u8>(panel.camInput));
        return method == cCamMethod ? cCam : cZeroPulse;
    }
};
