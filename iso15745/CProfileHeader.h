// What all profiles of a description begin with: what kind of profile it is, and who wrote the file when.
#pragma once

#include "NTypes.h"
#include "z7Export.h"

#include <QDateTime>

class Z7_EXPORT CProfileHeader
{
public:
    enum EClassId : i32 {
        eClassAIP,
        eClassProcess,
        eClassInfoExchange,
        eClassResource,
        eClassDevice,
        eClassCommNet,
        eClassEquipment,
        eClassHuman,
        eClassMaterial,
        eClassInvalid,
    };
    enum EIASInterfaceType : i32 {
        eIfCSI,
        eIfHCI,
        eIfISI,
        eIfAPI,
        eIfCMI,
        eIfESI,
        eIfFSI,
        eIfMTI,
        eIfSEI,
        eIfUSI,
        eIfInvalid
    };

    static QString classIdAsStr(EClassId id);
    static EClassId classIdFromStr(const QString& text);

    static QString iasIfTypAsStr(EIASInterfaceType type);
    static EIASInterfaceType iasIfTypFromStr(const QString& text);

    QString mProfileIdentification;
    QString mProfileRevision;
    QString mProfileName;
    QString mProfileSource;
    EClassId mClassId = eClassInvalid;
    QDate mProfileDate;
    QString mAdditionalInformation;
    u32 mIso15745Part = 1;
    u32 mIso15745Edition = 1;
    QString mProfileTechnology;
    EIASInterfaceType mIasInterfaceType = eIfInvalid;
};

class Z7_EXPORT CProfile : public CProfileHeader
{
public:
    explicit CProfile(const CProfileHeader& header) : CProfileHeader(header) { }

    QDate mFileCreationDate = QDate::currentDate();
    QTime mFileCreationTime = QTime::currentTime();
    QString mFileCreator;
    QDate mFileModificationDate;
    QTime mFileModificationTime;
    QString mFileModifiedBy;
    QString mFileName;
    QString mFileVersion;
};
