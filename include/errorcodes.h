// Every error code of the controller with its name. Modules return these codes, shared memory carries them to the PCs,
// and the texts shown there are the names. The first name of a code that stands here twice is the one that is shown.
#pragma once

#include "NTypes.h"

// clang-format off
#define CONTROLLER_ERROR_CODES(X)                                                                    \
    /* Neutral values */                                                                             \
    X(0x0, eERR_None)                                                                                \
    X(0x0, eERR_True)                                                                                \
    X(0x1, eERR_False)                                                                               \
    /* Faults of drives, in the numbers of the CiA 402 drive profile */                              \
    X(0x2110, eERR_ShortCircuitEarthLeackage)                                                        \
    X(0x2120, eERR_EarthLeackage)                                                                    \
    X(0x2121, eERR_EarthLeackage_L1)                                                                 \
    X(0x2122, eERR_EarthLeackage_L2)                                                                 \
    X(0x2123, eERR_EarthLeackage_L3)                                                                 \
    X(0x2130, eERR_ShortCircuit)                                                                     \
    X(0x2131, eERR_ShortCircuit_L1)                                                                  \
    X(0x2132, eERR_ShortCircuit_L2)                                                                  \
    X(0x2133, eERR_ShortCircuit_L3)                                                                  \
    X(0x2211, eERR_InternalCurrent1)                                                                 \
    X(0x2212, eERR_InternalCurrent2)                                                                 \
    X(0x2213, eERR_OverCurrentRampFct)                                                               \
    X(0x2214, eERR_OverCurrentSequence)                                                              \
    X(0x2220, eERR_ContinuesOverCurrentInternal)                                                     \
    X(0x2221, eERR_ContinuesOverCurrentInternal1)                                                    \
    X(0x2222, eERR_ContinuesOverCurrentInternal2)                                                    \
    X(0x2230, eERR_ShortCircuitEarthLeakageInternal)                                                 \
    X(0x2240, eERR_EarthLeackageInternal)                                                            \
    X(0x2250, eERR_ShortCircuitInternal)                                                             \
    X(0x2310, eERR_ContinuesOverCurrent)                                                             \
    X(0x2310, eERR_ContinuesOverCurrent1)                                                            \
    X(0x2311, eERR_ContinuesOverCurrent2)                                                            \
    X(0x2320, eERR_ShortCircuitEarthLeackageMotor)                                                   \
    X(0x2330, eERR_EarthLeackageMotor)                                                               \
    X(0x2331, eERR_EarthLeackage_U)                                                                  \
    X(0x2332, eERR_EarthLeackage_V)                                                                  \
    X(0x2333, eERR_EarthLeackage_W)                                                                  \
    X(0x2340, eERR_ShortCircuitMotor)                                                                \
    X(0x2341, eERR_ShortCircuitMotor_U)                                                              \
    X(0x2342, eERR_ShortCircuitMotor_V)                                                              \
    X(0x2343, eERR_ShortCircuitMotor_W)                                                              \
    X(0x2350, eERR_LoadLevelIIt)                                                                     \
    X(0x2351, eERR_LoadLevelIItWarning)                                                              \
    X(0x3110, eERR_MainsOverVoltage)                                                                 \
    X(0x3111, eERR_MainsOverVoltage_L1)                                                              \
    X(0x3112, eERR_MainsOverVoltage_L2)                                                              \
    X(0x3113, eERR_MainsOverVoltage_L3)                                                              \
    X(0x3120, eERR_MainsUnderVoltage)                                                                \
    X(0x3121, eERR_MainsUnderVoltage_L1)                                                             \
    X(0x3122, eERR_MainsUnderVoltage_L2)                                                             \
    X(0x3123, eERR_MainsUnderVoltage_L3)                                                             \
    X(0x3130, eERR_PhaseFailure)                                                                     \
    X(0x3131, eERR_PhaseFailure_L1)                                                                  \
    X(0x3132, eERR_PhaseFailure_L2)                                                                  \
    X(0x3133, eERR_PhaseFailure_L3)                                                                  \
    X(0x3134, eERR_PhaseSequence)                                                                    \
    X(0x3140, eERR_MainsFrequency)                                                                   \
    X(0x3141, eERR_MainsFrequencyTooGreat)                                                           \
    X(0x3142, eERR_MainsFrequencyTooSmall)                                                           \
    X(0x3210, eERR_DCLinkOverVoltage)                                                                \
    X(0x3211, eERR_DCLinkOverVoltage1)                                                               \
    X(0x3212, eERR_DCLinkOverVoltage2)                                                               \
    X(0x3220, eERR_DCLinkUnderVoltage)                                                               \
    X(0x3221, eERR_DCLinkUnderVoltage1)                                                              \
    X(0x3222, eERR_DCLinkUnderVoltage2)                                                              \
    X(0x3230, eERR_LoadError)                                                                        \
    X(0x3310, eERR_OutputOverVoltage)                                                                \
    X(0x3311, eERR_OutputOverVoltage_U)                                                              \
    X(0x3312, eERR_OutputOverVoltage_V)                                                              \
    X(0x3313, eERR_OutputOverVoltage_W)                                                              \
    X(0x3320, eERR_ArmatureCircuit)                                                                  \
    X(0x3321, eERR_ArmatureCircuitInterrupted)                                                       \
    X(0x3330, eERR_FieldCircuit)                                                                     \
    X(0x3331, eERR_FieldCircuitInterrupted)                                                          \
    X(0x4110, eERR_ExcessAmbientTemperature)                                                         \
    X(0x4120, eERR_TooLowAmbientTemperature)                                                         \
    X(0x4130, eERR_SupplyAirTemperature)                                                             \
    X(0x4140, eERR_SupplyAirOutletTemperature)                                                       \
    X(0x4210, eERR_ExcessDeviceTemperature)                                                          \
    X(0x4220, eERR_TooLowDeviceTemperature)                                                          \
    X(0x4300, eERR_TemperatureDrive)                                                                 \
    X(0x4310, eERR_ExcessTemperatureDrive)                                                           \
    X(0x4320, eERR_TooLowTemperatureDrive)                                                           \
    X(0x4400, eERR_TemperatureSupply)                                                                \
    X(0x4410, eERR_ExcessTemperatureSupply)                                                          \
    X(0x4420, eERR_TooLowTemperatureSupply)                                                          \
    X(0x5100, eERR_Supply)                                                                           \
    X(0x5110, eERR_SupplyLowVoltage)                                                                 \
    X(0x5111, eERR_SupplyVoltage_U1)                                                                 \
    X(0x5112, eERR_SupplyVoltage_U2)                                                                 \
    X(0x5113, eERR_SupplyVoltage_U3)                                                                 \
    X(0x5114, eERR_SupplyVoltage_U4)                                                                 \
    X(0x5115, eERR_SupplyVoltage_U5)                                                                 \
    X(0x5116, eERR_SupplyVoltage_U6)                                                                 \
    X(0x5117, eERR_SupplyVoltage_U7)                                                                 \
    X(0x5118, eERR_SupplyVoltage_U8)                                                                 \
    X(0x5119, eERR_SupplyVoltage_U9)                                                                 \
    X(0x5120, eERR_SupplyIntermediateCircuit)                                                        \
    X(0x5200, eERR_Control)                                                                          \
    X(0x5210, eERR_MeasurementCircuit)                                                               \
    X(0x5220, eERR_ComputingCircuit)                                                                 \
    X(0x5300, eERR_OperatingUnit)                                                                    \
    X(0x5400, eERR_PowerSection)                                                                     \
    X(0x5410, eERR_OutputStage)                                                                      \
    X(0x5420, eERR_Chopper)                                                                          \
    X(0x5430, eERR_InputStage)                                                                       \
    X(0x5440, eERR_Contacts)                                                                         \
    X(0x5441, eERR_Contact_1)                                                                        \
    X(0x5442, eERR_Contact_2)                                                                        \
    X(0x5443, eERR_Contact_3)                                                                        \
    X(0x5444, eERR_Contact_4)                                                                        \
    X(0x5445, eERR_Contact_5)                                                                        \
    X(0x5450, eERR_Fuses)                                                                            \
    X(0x5451, eERR_S1)                                                                               \
    X(0x5452, eERR_S2)                                                                               \
    X(0x5453, eERR_S3)                                                                               \
    X(0x5454, eERR_S4)                                                                               \
    X(0x5455, eERR_S5)                                                                               \
    X(0x5456, eERR_S6)                                                                               \
    X(0x5457, eERR_S7)                                                                               \
    X(0x5458, eERR_S8)                                                                               \
    X(0x5459, eERR_S9)                                                                               \
    X(0x5500, eERR_HardwareMemory)                                                                   \
    X(0x5510, eERR_Ram)                                                                              \
    X(0x5220, eERR_RomEprom)                                                                         \
    X(0x5230, eERR_EEProm)                                                                           \
    X(0x6010, eERR_SoftwareReset)                                                                    \
    X(0x6301, eERR_DataRecord_01)                                                                    \
    X(0x6302, eERR_DataRecord_02)                                                                    \
    X(0x6303, eERR_DataRecord_03)                                                                    \
    X(0x6304, eERR_DataRecord_04)                                                                    \
    X(0x6305, eERR_DataRecord_05)                                                                    \
    X(0x6306, eERR_DataRecord_06)                                                                    \
    X(0x6307, eERR_DataRecord_07)                                                                    \
    X(0x6308, eERR_DataRecord_08)                                                                    \
    X(0x6309, eERR_DataRecord_09)                                                                    \
    X(0x630A, eERR_DataRecord_10)                                                                    \
    X(0x630B, eERR_DataRecord_11)                                                                    \
    X(0x630C, eERR_DataRecord_12)                                                                    \
    X(0x630D, eERR_DataRecord_13)                                                                    \
    X(0x630E, eERR_DataRecord_14)                                                                    \
    X(0x630F, eERR_DataRecord_15)                                                                    \
    X(0x6310, eERR_LossOfParameters)                                                                 \
    X(0x6320, eERR_ParameterError)                                                                   \
    X(0x7100, eERR_Power)                                                                            \
    X(0x7110, eERR_BrakeChopper)                                                                     \
    X(0x7111, eERR_FailureBrakeChopper)                                                              \
    X(0x7112, eERR_OverCurrentBrakeChopper)                                                          \
    X(0x7113, eERR_ProtectiveCircuitBrakeChopper)                                                    \
    X(0x7120, eERR_Motor)                                                                            \
    X(0x7121, eERR_MotorBlocked)                                                                     \
    X(0x7122, eERR_MotorErrorOrCommutationFault)                                                     \
    X(0x7123, eERR_MotorTilled)                                                                      \
    X(0x7200, eERR_MeasurementCircuit1)                                                              \
    X(0x7300, eERR_Sensor)                                                                           \
    X(0x7301, eERR_TachoFault)                                                                       \
    X(0x7302, eERR_TachoWrongPolarity)                                                               \
    X(0x7303, eERR_Resolver1Fault)                                                                   \
    X(0x7304, eERR_Resolver2Fault)                                                                   \
    X(0x7305, eERR_IncrementalSensor1Fault)                                                          \
    X(0x7306, eERR_IncrementalSensor2Fault)                                                          \
    X(0x7307, eERR_IncrementalSensor3Fault)                                                          \
    X(0x7310, eERR_Speed)                                                                            \
    X(0x7320, eERR_Position)                                                                         \
    X(0x7400, eERR_ComputationCircuit)                                                               \
    X(0x7500, eERR_Communication)                                                                    \
    X(0x7510, eERR_SerialInterface1)                                                                 \
    X(0x7520, eERR_SerialInterface2)                                                                 \
    X(0x7600, eERR_DataStorage)                                                                      \
    X(0x8300, eERR_TorqueControl1)                                                                   \
    X(0x8311, eERR_ExcessTorque)                                                                     \
    X(0x8312, eERR_DifficultStartUp)                                                                 \
    X(0x8313, eERR_StandStillTorque)                                                                 \
    X(0x8321, eERR_InsufficentTorque)                                                                \
    X(0x8331, eERR_TorqueFault)                                                                      \
    X(0x8400, eERR_VelocitySpeedController)                                                          \
    X(0x8500, eERR_PositionController)                                                               \
    X(0x8600, eERR_PositioningController)                                                            \
    X(0x8611, eERR_FollowingError)                                                                   \
    X(0x8612, eERR_ReferenceLimit)                                                                   \
    X(0x8700, eERR_SyncController)                                                                   \
    X(0x8800, eERR_WindingController)                                                                \
    X(0x8900, eERR_ProcessDataMonitoring)                                                            \
    X(0x8A00, eERR_Control2)                                                                         \
    X(0xF001, eERR_Decelleration)                                                                    \
    X(0xF002, eERR_SubSynchronousRun)                                                                \
    X(0xF003, eERR_StrokeOperation)                                                                  \
    X(0xF004, eERR_Control3)                                                                         \
    /* The controller itself: start-up, files, EEPROM, tasks, commands, power unit, motion */        \
    X(0x100, eERR_LogFile)                                                                           \
    X(0x102, eERR_FileNotFound)                                                                      \
    X(0x103, eERR_CreateXMLFile)                                                                     \
    X(0x104, eERR_RTimeFifo)                                                                         \
    X(0x105, eERR_InstallIsr)                                                                        \
    X(0x106, eERR_TaskLet)                                                                           \
    X(0x107, eERR_ISRInstall)                                                                        \
    X(0x108, eERR_ShmNotFound)                                                                       \
    X(0x109, eERR_UndefinedState)                                                                    \
    X(0x10A, eERR_WrongParameterValue)                                                               \
    X(0x10B, eERR_ObjectNotFound)                                                                    \
    X(0x10C, eERR_WrongObjectSize)                                                                   \
    X(0x10D, eERR_ParameterFileNotFound)                                                             \
    X(0x10E, eERR_TypePlateFileNotFound)                                                             \
    X(0x10F, eERR_EEPromTimeOut)                                                                     \
    X(0x110, eERR_EEPromCheckSum)                                                                    \
    X(0x111, eERR_NoValidInterruptID)                                                                \
    X(0x112, eERR_NoValidSerialNumber)                                                               \
    X(0x113, eERR_WrongHWIdCode)                                                                     \
    X(0x114, eERR_TaskCreate)                                                                        \
    X(0x115, eERR_WrongCommand)                                                                      \
    X(0x116, eERR_CompensationFileNotFound)                                                          \
    X(0x117, eERR_CommandCanceled)                                                                   \
    X(0x118, eERR_MachineStop)                                                                       \
    X(0x120, eERR_IIt_Power)                                                                         \
    X(0x121, eERR_IIt_RChopper)                                                                      \
    X(0x122, eERR_InputLost)                                                                         \
    X(0x123, eERR_Undervoltage)                                                                      \
    X(0x124, eERR_Overvoltage)                                                                       \
    X(0x125, eERR_ChopperOverload)                                                                   \
    X(0x126, eERR_DCDC_ConverterFault)                                                               \
    X(0x127, eERR_DCDC_Overload)                                                                     \
    X(0x128, eERR_PFC_Fault)                                                                         \
    X(0x129, eERR_PreloadTime)                                                                       \
    X(0x12A, eERR_PowerOverload)                                                                     \
    X(0x12B, eERR_Preload)                                                                           \
    X(0x12C, eERR_PowerOff)                                                                          \
    X(0x12D, eERR_DC0_Voltage)                                                                       \
    X(0x12E, eERR_DC1_Voltage)                                                                       \
    X(0x12E, eERR_DC2_Voltage)                                                                       \
    X(0x12F, eERR_Safety)                                                                            \
    X(0x140, eERR_NotCalibrated)                                                                     \
    X(0x141, eERR_Profile)                                                                           \
    X(0x142, eERR_ActualPositionNotDestinationPosition)                                              \
    X(0x143, eERR_SG_CmdBusy)                                                                        \
    X(0x144, eERR_NotOperationEnabled)                                                               \
    X(0x145, eERR_IllegalCalMothod)                                                                  \
    X(0x146, eERR_IllegalDriveNo)                                                                    \
    X(0x147, eERR_WrongDriveType)                                                                    \
    X(0x148, eERR_NotReadyToSwitchOn)                                                                \
    X(0x149, eERR_WrongStartCondition)                                                               \
    X(0x14A, eERR_DriveParameterFault)                                                               \
    X(0x14B, eERR_VelocityOutOfLimits)                                                               \
    X(0x14C, eERR_SimulatedError)                                                                    \
    X(0x14D, eERR_ChangeOnTheFly)                                                                    \
    X(0x14E, eERR_NotInGantryMode)                                                                   \
    X(0x14F, eERR_WrongMaster)                                                                       \
    X(0x150, eERR_EmergencyStop)                                                                     \
    X(0x151, eERR_LimitSwitchP)                                                                      \
    X(0x152, eERR_LimitSwitchN)                                                                      \
    X(0x153, eERR_PositionOutOfLimits)                                                               \
    X(0x154, eERR_ParameterOutOfLimits)                                                              \
    X(0x155, eERR_MotorTemperature)                                                                  \
    X(0x156, eERR_HeatSinkTemperature)                                                               \
    X(0x157, eERR_DriveOverload)                                                                     \
    X(0x158, eERR_DriveOvervoltage)                                                                  \
    X(0x159, eERR_DriveUndervoltage)                                                                 \
    X(0x15A, eERR_PowerStageOff)                                                                     \
    X(0x15B, eERR_GantryPositionsNotEqual)                                                           \
    X(0x15C, eERR_NotInHoldMode)                                                                     \
    X(0x15D, eERR_PowerStageOn)                                                                      \
    X(0x15E, eERR_AccelerationOutOfLimits)                                                           \
    X(0x15F, eERR_JerkOutOfLimits)                                                                   \
    /* Faults of older-family drives, and part programs */                                           \
    X(0x1100, eERR_VX2Fault)                                                                         \
    X(0x400, eERR_Illegal_MCode)                                                                     \
    X(0x401, eERR_Illegal_LCode)                                                                     \
    X(0x402, eERR_Illegal_GCode)                                                                     \
    /* Fault numbers that an older-family drive reports */                                           \
    X(0x3, eE2_InterpolationFault)                                                                   \
    X(0x5, eE2_FaultByWarning)                                                                       \
    X(0x6, eE2_InputHardware)                                                                        \
    X(0x7, eE2_InternalHardware)                                                                     \
    X(0x9, eE2_EnDatHyperfaceOEM)                                                                    \
    X(0xA, eE2_HeartBeat)                                                                            \
    X(0xB, eE2_Communication)                                                                        \
    X(0xC, eE2_PowerLost)                                                                            \
    X(0xF, eE2_EnDatHyperface)                                                                       \
    X(0x11, eE2_FPGA_PowerStageOff)                                                                  \
    X(0x12, eE2_SpindleSelection)                                                                    \
    X(0x19, eE2_I2t_Power)                                                                           \
    X(0x1A, eE2_MotorTemperature)                                                                    \
    X(0x1B, eE2_AmbienteTemperature)                                                                 \
    X(0x1C, eE2_PowerStageTemperature)                                                               \
    X(0x1D, eE2_I2t_Motor)                                                                           \
    X(0x1E, eE2_I2t_PowerStage)                                                                      \
    X(0x1F, eE2_VelocityFault)                                                                       \
    X(0x21, eE2_SupplyVoltageTooHigh)                                                                \
    X(0x22, eE2_SupplyTooLow)                                                                        \
    X(0x23, eE2_ExternelPowerSupplyFault)                                                            \
    X(0x24, eE2_Encoder0)                                                                            \
    X(0x25, eE2_IIt_Chopper)                                                                         \
    X(0x26, eE2_OverSpeed)                                                                           \
    X(0x27, eE2_FollowingError)                                                                      \
    X(0x28, eE2_Feedback)                                                                            \
    X(0x29, eE2_MotorPhaseLost)                                                                      \
    X(0x2A, eE2_OverVoltageDCLink)                                                                   \
    X(0x2B, eE2_UnderVoltageDCLink)                                                                  \
    X(0x2C, eE2_AlignmentLost)                                                                       \
    X(0x2D, eE2_OverCurrentPowerStage)                                                               \
    X(0x2E, eE2_SafetyInput)                                                                         \
    X(0x2F, eE2_NoParameterActive)                                                                   \
    X(0x37, eE2_FirmwareStoppedByESC)                                                                \
    X(0x38, eE2_DeviceConfiguration)                                                                 \
    X(0x39, eE2_FirmwareFaulty)                                                                      \
    X(0x3A, eE2_FPGA_WatchDog)                                                                       \
    X(0x3B, eE2_NoParameter)                                                                         \
    X(0x3C, eE2_ParameterFaulty)                                                                     \
    X(0x3D, eE2_LogicFileFaulty)                                                                     \
    X(0x3E, eE2_TypePlateFaulty)                                                                     \
    /* Quick-stop causes that an older-family drive reports */                                       \
    X(0x43, eQS2_SoftwareQuickStop)                                                                  \
    X(0x44, eQS2_InputQuickStop)                                                                     \
    X(0x47, eQS2_NegativePostionLimit)                                                               \
    X(0x48, eQS2_PositivePositionLimit)                                                              \
    X(0x4B, eQS2_NegativLimitSwitch)                                                                 \
    X(0x4C, eQS2_PositiveLimitSwitch)                                                                \
    X(0x4D, eQS2_InputSpeedEnable)                                                                   \
    /* Warnings of an older-family drive, one bit each */                                            \
    X(0x1, eW2_InputQuickStop)                                                                       \
    X(0x2, eW2_PositiveLimitSwitch)                                                                  \
    X(0x4, eW2_NegativeLimitSwitch)                                                                  \
    X(0x8, eW2_PowerSupply)                                                                          \
    X(0x10, eW2_I2t_PowerStage)                                                                      \
    X(0x20, eW2_I2t_Motor)                                                                           \
    X(0x40, eW2_TemperaturePowerStage)                                                               \
    X(0x80, eW2_TemperatureMotor)                                                                    \
    X(0x100, eW2_OverVoltage)                                                                        \
    X(0x200, eW2_UnderVoltage)                                                                       \
    X(0x400, eW2_PI_Limit)                                                                           \
    X(0x800, eW2_FollowingError)                                                                     \
    X(0x1000, eW2_VelocityFault)                                                                     \
    X(0x2000, eW2_13)                                                                                \
    X(0x4000, eW2_TemeratureAmbiente)                                                                \
    X(0x8000, eW2_I2t_Chopper)                                                                       \
    X(0x10000, eW2_Safety)                                                                           \
    X(0x20000, eW2_NoAlignment)                                                                      \
    X(0x40000, eW2_EnDatFault)                                                                       \
    X(0x80000, eW2_Encoder0Dirty)                                                                    \
    X(0x100000, eW2_Encoder1Dirty)                                                                   \
    X(0x200000, eW2_Encoder2Dirty)                                                                   \
    X(0x400000, eW2_22)                                                                              \
    X(0x800000, eW2_23)                                                                              \
    X(0x1000000, eW2_Current)                                                                        \
    X(0x2000000, eW2_VelocitySetpointFault)                                                          \
    X(0x4000000, eW2_26)                                                                             \
    X(0x8000000, eW2_27)                                                                             \
    X(0x10000000, eW2_28)                                                                            \
    X(0x20000000, eW2_29)                                                                            \
    X(0x40000000, eW2_30)                                                                            \
    X(0x80000000, eW2_31)
// clang-format on

enum eErrorCode : u32 {
#define ENUMERATOR(code, name) name = code,
    CONTROLLER_ERROR_CODES(ENUMERATOR)
#undef ENUMERATOR

    // These have no text, and aren't published in the table below.
    eERR_NoOptionModule = 281, // one code for three failures
    eERR_EEPromTransfer = 281,
    eERR_EEPromWrongDevice = 281,
    eERR_EEPromNoDevice = 304,
    eERR_EEPromWrite = 306,
    eERR_GantryOutOfWindow = 352,
    eERR_CamOffsetTooBig = 353,
    eERR_CamNoEdge = 354,
    eERR_GantrySlave = 355, // it takes its moves from its master
    eERR_AdjustmentTooBig = 356,
    eERR_EtherCatScript = 357,
    eERR_EtherCatNoDriver = 358,
    eERR_EtherCatNoMaster = 359,
    eERR_EtherCatFile = 360,
    eERR_EtherCatActivation = 361,
    eERR_EtherCatRegistration = 362,
    eERR_EtherCatPdos = 363,
    eERR_EtherCatSdo = 364,
    eERR_EtherCatDomain = 366,
    eERR_EtherCatSlave = 367,
    eERR_EtherCatInactive = 368,
    eERR_NoPulseOffsets = 369,
    eERR_MeanderQueueNotTaken = 0x406,
};

namespace NDriveErrors {

struct tsErrorText {
    u32 code;
    char name[64];
};

// Published as it stands here; readers stop at the last record.
inline constexpr tsErrorText ErrorText[] = {
#define RECORD(code, name) { code, #name },
    CONTROLLER_ERROR_CODES(RECORD)
#undef RECORD
        { 0xFFFFFFFF, "last" },
};
static_assert(sizeof(tsErrorText) == 68 && sizeof(ErrorText) == 23052);

} // namespace NDriveErrors
