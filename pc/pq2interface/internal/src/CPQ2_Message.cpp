// A message file has a line for each number:        320 "eERR_NotCalibrated"
#include "CPQ2_Message.h"

#include "CPath.h"
#include "Files.h"
#include "Fill.h"
#include "PQ2_Interface.h"
#include "errorcodes.h"

#include <QFile>

namespace {

static_assert(PQ2_WRONG_VALUE == int(eERR_WrongParameterValue) && PQ2_NOT_CALIBRATED == int(eERR_NotCalibrated)
              && PQ2_ILLEGAL_DRIVE == int(eERR_IllegalDriveNo) && PQ2_OUT_OF_LIMITS == int(eERR_ParameterOutOfLimits)
              && PQ2_POWER_STAGE_OFF == int(eERR_PowerStageOff));

// What the controller's table doesn't name, or names differently.
constexpr NDriveErrors::tsErrorText cOwnTexts[] = {
    { PQ2_OK, "None" },
    { 352, "eERR_FollwingError" },
    { 353, "eERR_InitatorOffsetTooBig" },
    { 354, "eERR_InitatorNoEdgeDetected" },
    { 355, "eERR_NotAllowedForGantrySlave" },
    { eERR_AdjustmentTooBig, "eERR_AdjustmentTooBig" },
    { PQ2_NO_CONNECTION, "eERR_NoConnection to PQ2" },
    { PQ2_TIME_OUT, "eERR_CommandTimeOut" },
    { PQ2_NOT_IN_POSITION, "eERR_DriveNotInPosition" },
    { PQ2_BUSY, "eERR_DriveCommandBusy" },
};

constexpr int cNumberWidth = 10;

} // namespace

// Of two names for a number the last one wins. The faults of the older drives are errors like all others here.
CPQ2_Message::CPQ2_Message()
{
    QMap<u32, QString> texts;
    for (size_t i = 0; i + 1 < std::size(NDriveErrors::ErrorText); ++i) {
        const NDriveErrors::tsErrorText& error = NDriveErrors::ErrorText[i];
        texts[error.code] = QString(error.name).replace("eE2_", "eERR_");
    }
    for (const NDriveErrors::tsErrorText& error : cOwnTexts)
        texts[error.code] = error.name;
    mTexts.set(texts);
}

QString CPQ2_Message::getMessage(u32 number) const
{
    return mTexts.get().value(number, fill("unknown message number: %1", number));
}

int CPQ2_Message::loadMessageFile(const QString& fileName)
{
    QFile file(fileName.isEmpty() ? CPath::appdataPath() + "pq2_messages.int" : fileName);
    if (!file.exists())
        return saveMessageFile(file.fileName());
    if (!file.open(QIODevice::ReadOnly | QIODevice::Text))
        return eERR_FileNotFound;

    QMap<u32, QString> texts;
    for (const QString& line : QString::fromLocal8Bit(file.readAll()).split('\n')) {
        const QStringList parts = line.split('"', Qt::SkipEmptyParts);
        if (parts.size() == 2)
            texts[u32(parts[0].toLongLong())] = parts[1];
    }
    mTexts.set(texts);
    return 0;
}

int CPQ2_Message::saveMessageFile(const QString& fileName) const
{
    const QMap<u32, QString> texts = mTexts.get();
    QString lines;
    for (auto text = texts.begin(); text != texts.end(); ++text)
        lines += fill("%1 \"%2\"\n", QString::number(text.key()).rightJustified(cNumberWidth), text.value());
    return saveFile(fileName, lines.toLocal8Bit()) ? 0 : int(eERR_FileNotFound);
}
