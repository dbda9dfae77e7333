// Reads the description of an EtherCAT bus from the bytes of its files. What is wrong is printed.
#pragma once

#include "ecatconfiguration.h"

#include <QByteArray>

#include <optional>

namespace NECatMaster {

// Nothing when the document is broken or doesn't fit the record. Names that are too long are cut.
std::optional<tsConfFile> readBusXml(const QByteArray& bytes);

// Nothing unless the bytes are one record in which every count, place and name stays within its bounds.
std::optional<tsConfFile> readBusCache(const QByteArray& bytes);

} // namespace NECatMaster
