// A file of parameter values (.7param). The root element tells its type.
//
//   <Zor7Parameters version="1.000">
//      <Head/>
//      <Data hardwareId="A7-Axis">                          one for each hardware id
//         <SubDevice id="8">                                at least one
//            <Type>Drive</Type> <Name>X</Name>
//            <Group>                                        groups and parameters, in any order and depth
//               <Name>Limits</Name>
//               <Param id="100"> <Name>MaxSpeed</Name> <Value>3000</Value> </Param>      a name once a sub-device
#pragma once

#include <optional>

#include "CParamBaseFile.h"
#include "Nz7eGlobal.h"
#include "ParameterSets.h"

class CParamValueFile : public CParamBaseFile
{
public:
    CParamValueFile(Nz7eGlobal::EParamFileType type, ICLogfile* logfile, CParameterFileErrorHandler* handler);

    // Reads all hardware ids, and lets the handler choose one. With `asSubDevId`, only the first sub-device of each is
    // read, and gets that id. With `holdsId`, a file without the hardware id is loaded too, and errorMsg() tells of it.
    EParamFileResult loadAll(const QString& path, const QString& version, std::optional<u8> asSubDevId,
                             TParameterSets& sets, QString& hardwareId, bool* holdsId = nullptr);
    // Reads the first hardware id that the handler takes for the given one.
    EParamFileResult loadOne(const QString& path, const QString& version, const QString& hardwareId,
                             TParameterSet& set);
    const SSubDeviceTable& subDevices() const { return mSubDevices; } // as they were read

    // Writes the sets of these hardware ids; without any, no file.
    using CParamBaseFile::save;
    bool save(const QString& path, const QString& version, const TParameterSets& sets, const QStringList& hardwareIds,
              const SSubDeviceTable& subDevices);

private:
    bool acceptsVersion(const QString& expected, const QString& found) override;

    EParamFileResult readAllData(std::optional<u8> asSubDevId, TParameterSets& sets);
    EParamFileResult readAcceptedData(const QString& hardwareId, TParameterSet& set);
    EParamFileResult findFirstData(QDomElement& data);
    bool readHardwareId(const QDomElement& data, QString& id);
    EParamFileResult readSubDevices(const QDomElement& data, std::optional<u8> asSubDevId, TParameterSet& set);
    EParamFileResult readSubDevice(const QDomElement& element, u8 id, TParameterSet& set, const QString& traceText);
    EParamFileResult readChildren(const QDomElement& element, CParamTreeNodeImpl& node, TValues& values);
    EParamFileResult readGroup(const QDomElement& group, CParamTreeNodeImpl& parent, TValues& values);
    EParamFileResult readParameter(const QDomElement& param, CParamTreeNodeImpl& parent, TValues& values);

    QString mRootTag;
    SSubDeviceTable mSubDevices;
};
