// The log object that writes: into a file or to standard error.
#pragma once

#include "CAbstractLogfile.h"

#include <atomic>
#include <ctime>
#include <mutex>

class CStreamLogfileImpl final : public CAbstractLogfile<ICLogfile>
{
public:
    enum class Encoding { Iso8859_15, Utf8 };

    static CStreamLogfileImpl* openFile(const QString& fileName, unsigned int mode);
    static CStreamLogfileImpl* openStdErr(unsigned int mode);
    ~CStreamLogfileImpl() override;

    QString fileName() const override { return mFileName; }
    bool doTrace(unsigned int mask) const override { return (mMode & mask) == mask; }
    unsigned int mode() const override { return mMode; }
    void setNewMode(unsigned int mode) override;
    void traceAsciiData(const unsigned char* data, quint16 length, QString prefix) override;
    void writeText(const QString& text) override;
    void postText(const QString& text) override;

private:
    CStreamLogfileImpl(int descriptor, const QString& fileName, Encoding encoding, unsigned int mode);

    void appendLine(const QString& text); // the mutex is held
    void appendTimeStamp();
    void flush();
    void leaveFullFile();
    bool isAtItsPath(struct stat& file) const; // and not renamed

    const int mDescriptor; // -1 when the file could not be opened
    const QString mFileName;
    QByteArray mPath; // behind all links; empty when the log has no regular file
    const Encoding mEncoding;
    std::atomic<unsigned int> mMode;

    std::mutex mMutex;             // guards what follows
    QByteArray mLines;             // complete lines on their way to the file
    std::time_t mStampSecond = -1; // the second that mStamp shows
    char mStamp[80] = {};
    std::time_t mSecondOfLook = -1; // at the size and the name of the file
    int mBytesSinceLook = 0;
};
