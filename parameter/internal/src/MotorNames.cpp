// CParameterFileHelper: the motors of motor parameter files, read at once or in a thread.

#include "CParameterFileHelper.h"

#include <QMutex>
#include <QQueue>
#include <QThread>

#include "CDeviceElement.h"
#include "CParameterFileBaseImpl.h"

using Nz7eGlobal::E_PARAM_MOTOR_PARAMS;
using TMotors = QMap<QString, CParamFileElement>;

class CParameterFileMotorReaderThread : public QThread
{
public:
    explicit CParameterFileMotorReaderThread(ICLogfile* logfile) : mLogfile(logfile) { }
    ~CParameterFileMotorReaderThread() override { wait(); }

    bool read(const QList<CParamFileElement>& files)
    {
        if (isRunning())
            return false;
        mFiles = files;
        start();
        return true;
    }

    TMotors motorNames() const
    {
        const QMutexLocker lock(&mMutex);
        return mMotors;
    }

    // One for each run that has ended. The next run may have begun by the time that its owner hears of it.
    TMotors takeResult()
    {
        const QMutexLocker lock(&mMutex);
        return mResults.isEmpty() ? mMotors : mResults.dequeue();
    }

private:
    void run() override
    {
        TMotors motors;
        publish(motors);
        CParameterFileBaseImpl content(E_PARAM_MOTOR_PARAMS, mLogfile);
        for (CParamFileElement file : qAsConst(mFiles)) {
            content.clear();
            if (!content.loadParamFile(file.projectPath() + file.valueFileName(), QString(), cFirstFileVersion))
                continue;
            file.setComment(content.comment());
            for (const QString& motor : content.hardwareIds())
                motors.insert(motor, file);
            publish(motors);
        }
        const QMutexLocker lock(&mMutex);
        mResults.enqueue(motors);
    }

    void publish(const TMotors& motors)
    {
        const QMutexLocker lock(&mMutex);
        mMotors = motors;
    }

    ICLogfile* mLogfile;
    QList<CParamFileElement> mFiles; // changed only between runs
    mutable QMutex mMutex;           // for the two below
    TMotors mMotors;
    QQueue<TMotors> mResults;
};

CParameterFileHelper::CParameterFileHelper(QObject* parent) : CParameterFileHelper(nullptr, parent) { }

CParameterFileHelper::CParameterFileHelper(ICLogfile* logfile, QObject* parent) : QObject(parent), mLogfile(logfile) { }

CParameterFileHelper::~CParameterFileHelper() = default;

// At once

QStringList CParameterFileHelper::readMotorNames(const QString& path, ICLogfile* logfile)
{
    if (path.isEmpty())
        return {};
    const QLatin1String definitions("7pdef");
    const QString valuePath =
        path.endsWith(definitions) ? path.chopped(definitions.size()) + QLatin1String("7param") : path;
    CParameterFileBaseImpl content(E_PARAM_MOTOR_PARAMS, logfile);
    content.loadParamFile(valuePath, QString(), cFirstFileVersion);
    return content.hardwareIds();
}

QMap<QString, QString> CParameterFileHelper::readMotorNames(const QStringList& paths, ICLogfile* logfile)
{
    QMap<QString, QString> pathByMotor;
    for (const QString& path : paths)
        for (const QString& motor : readMotorNames(path, logfile))
            pathByMotor.insert(motor, path);
    return pathByMotor;
}

QMap<QString, QString> CParameterFileHelper::readMotorNames(const QList<CParamFileElement>& files, ICLogfile* logfile)
{
    QStringList paths;
    for (const CParamFileElement& file : files)
        paths.append(file.valueFile().projectFilePath());
    return readMotorNames(paths, logfile);
}

QStringList CParameterFileHelper::readMotorNames(const QString& path) const
{
    return readMotorNames(path, mLogfile);
}

QMap<QString, QString> CParameterFileHelper::readMotorNames(const QStringList& paths) const
{
    return readMotorNames(paths, mLogfile);
}

// In the thread

bool CParameterFileHelper::startReadMotorNames(const CDeviceElement& device, const QString& path)
{
    if (device.isNull() || path.isEmpty())
        return false;
    QList<CParamFileElement> files = device.parameterFiles(E_PARAM_MOTOR_PARAMS);
    for (CParamFileElement& file : files)
        if (file.projectPath().isEmpty())
            file.setProjectPath(path);
    return startThread(files);
}

bool CParameterFileHelper::startReadMotorNames(const QList<CParamFileElement>& files)
{
    return !files.isEmpty() && startThread(files);
}

bool CParameterFileHelper::startThread(const QList<CParamFileElement>& files)
{
    if (!mThread) {
        mThread = std::make_unique<CParameterFileMotorReaderThread>(mLogfile);
        connect(mThread.get(), &QThread::finished, this, &CParameterFileHelper::onReadMotorNamesFinisched);
    }
    return mThread->read(files);
}

TMotors CParameterFileHelper::motorNames() const
{
    return mThread ? mThread->motorNames() : TMotors();
}

void CParameterFileHelper::onReadMotorNamesFinisched()
{
    emit readMotorNamesFinisched(mThread->takeResult());
    emit readMotorNamesFinisched();
}
