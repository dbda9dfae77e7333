// What the two kinds of compensation file have in common: where they lie, and whom they belong to.
#pragma once

#include "CXmlAbstractZor7File.h"

namespace NLxc40 {

// A compensation file of any version.
class CCompensationXML : public CXmlAbstractZor7File
{
public:
    static constexpr QLatin1String mcVersion { "1.0" };

    bool handleVersionError(const QString&, const QString&) override { return true; }
};

// In the parameter folder of the project. Empty, after an error line, for a name that leads out of that folder.
QString compensationFilePath(const char* name);

// The controller runs as root, and the machine's users edit and replace what it has written.
void handOverToUsers(const QString& path);

} // namespace NLxc40
