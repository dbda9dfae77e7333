// An XML file that is accepted when its major version is the expected one, or when none is expected.
#pragma once

#include "CXmlAbstractZor7File.h"
#include "Versions.h"

class CMajorVersionFile : public CXmlAbstractZor7File
{
public:
    // What opening a buffer answers.
    enum EOpenResult : int { eOpened, eEmptyBuffer, eUnreadable, eWrongRoot, eWrongVersion };

    using CXmlAbstractZor7File::CXmlAbstractZor7File;

    bool handleVersionError(const QString& expected, const QString& found) override
    {
        mVersionRejected = !expected.isEmpty() && !haveSameMajorNumber(expected, found).value_or(false);
        return !mVersionRejected;
    }

protected:
    // Of a file it isn't told why it is unreadable.
    EOpenResult openPath(const QString& path, const QString& rootTag, const QString& version, QString& error)
    {
        mVersionRejected = false;
        if (open(path, rootTag, version, error))
            return eOpened;
        return mVersionRejected ? eWrongVersion : eUnreadable;
    }

    EOpenResult openBuffer(const QByteArray& buffer, const QString& rootTag, const QString& version, QString& error)
    {
        return static_cast<EOpenResult>(open(buffer, rootTag, version, error));
    }

private:
    bool mVersionRejected = false;
};
