// What can be told about parameter files without keeping them: their type, their comment, and which motors they hold.
// The motors of a motor parameter file are its hardware ids.
#pragma once

#include <QHash>
#include <QMap>
#include <QObject>

#include <memory>

#include "CParamDefItem.h"
#include "CParamFileElement.h"

class CDeviceElement;
class CParameterFileMotorReaderThread;
class ICLogfile;

Q_DECLARE_METATYPE(CParamFileElement)

class Z7_EXPORT CParameterFileHelper : public QObject
{
    Q_OBJECT

public:
    explicit CParameterFileHelper(QObject* parent = nullptr);
    CParameterFileHelper(ICLogfile* logfile, QObject* parent);
    ~CParameterFileHelper() override; // waits for a reading that is under way

    // Types and their root elements. A text is searched for a root's name, a file for a root at the start of one of its
    // first three lines. What is unknown is E_PARAM_UNDEFINED, or empty.
    static QHash<Nz7eGlobal::EParamFileType, QString> initFileTypeStrHash();
    static QString fileTypeToStr(Nz7eGlobal::EParamFileType type);
    static Nz7eGlobal::EParamFileType fileTypeFromStr(const QString& text);
    static Nz7eGlobal::EParamFileType detectFileType(const QByteArray& buffer);
    static Nz7eGlobal::EParamFileType detectFileType(const QString& path);

    static QString comment(const QByteArray& buffer); // from the head of a file

    // True for equal ones: as numbers when the type is unsigned and both are numbers, otherwise as texts.
    static bool compareValues(const CParamVal& a, const CParamVal& b, const CParamDefItem& def);

    // The path of a definition file stands for its value file. The maps give the path for each motor; of several files
    // with the same motor the last one counts. A file that can't be loaded has no motors.
    static QStringList readMotorNames(const QString& path, ICLogfile* logfile);
    static QMap<QString, QString> readMotorNames(const QStringList& paths, ICLogfile* logfile);
    static QMap<QString, QString> readMotorNames(const QList<CParamFileElement>& files, ICLogfile* logfile);
    QStringList readMotorNames(const QString& path) const;
    QMap<QString, QString> readMotorNames(const QStringList& paths) const;

    // The same in a thread; the signals come through the event loop. A device's files lie in `path`. False for an empty
    // argument, and while a reading is under way. The elements of the result have the comments of their files.
    bool startReadMotorNames(const CDeviceElement& device, const QString& path);
    bool startReadMotorNames(const QList<CParamFileElement>& files);
    QMap<QString, CParamFileElement> motorNames() const; // those found so far

signals:
    void readMotorNamesFinisched(QMap<QString, CParamFileElement> acrMotorMap);
    void readMotorNamesFinisched();

private slots:
    void onReadMotorNamesFinisched();

private:
    bool startThread(const QList<CParamFileElement>& files);

    ICLogfile* mLogfile;
    std::unique_ptr<CParameterFileMotorReaderThread> mThread; // from the first request on
};
