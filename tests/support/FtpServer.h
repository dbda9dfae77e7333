// A real FTP server on port 21 of the loopback network, for as long as this lives.
#pragma once

#include <QProcess>

#include <fstream>

#include <net/if.h>
#include <sched.h>
#include <sys/ioctl.h>
#include <sys/socket.h>
#include <unistd.h>

// An ordinary user may have port 21 only on a network of their own. Has to be called before a second thread is started.
inline bool ownTheNetwork()
{
    const uid_t user = getuid();
    const gid_t group = getgid();
    if (user == 0)
        return true;
    if (unshare(CLONE_NEWUSER | CLONE_NEWNET) != 0)
        return false;
    std::ofstream("/proc/self/setgroups") << "deny";
    std::ofstream("/proc/self/uid_map") << "0 " << user << " 1";
    std::ofstream("/proc/self/gid_map") << "0 " << group << " 1";

    ifreq loopback = { { "lo" }, {} };
    loopback.ifr_flags = IFF_UP;
    const int handle = socket(AF_INET, SOCK_DGRAM, 0);
    const bool isUp = ioctl(handle, SIOCSIFFLAGS, &loopback) == 0;
    close(handle);
    return isUp;
}

class FtpServer
{
public:
    // The arguments are Python's: a script that stands on pyftpdlib, or that module with its options.
    explicit FtpServer(const QStringList& arguments)
    {
        mProcess.setProcessChannelMode(QProcess::MergedChannels);
        mProcess.start("/usr/bin/python3", arguments); // Debian's own knows Debian's packages
        while (!mOutput.contains("starting FTP server") && mProcess.waitForReadyRead(60000))
            mOutput += mProcess.readAll();
    }
    ~FtpServer()
    {
        mProcess.kill();
        mProcess.waitForFinished();
    }

    // The whole file system, for the client's first user.
    static QStringList plain(const QString& password)
    {
        return { "-m", "pyftpdlib", "-i", "127.0.0.1", "-p", "21", "-w", "-u", "wb3", "-P", password, "-d", "/" };
    }

private:
    QProcess mProcess;
    QByteArray mOutput;
};
