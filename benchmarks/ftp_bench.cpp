// The FTP client downloads 100 MB into memory, and curl the same into a file that lies in memory. Both connect and log in
// each time.
#include "FtpServer.h"
#include "ICFtpClient.h"
#include "ICLogfile.h"
#include "Ratio.h"

#include <benchmark/benchmark.h>

#include <QCoreApplication>
#include <QElapsedTimer>
#include <QFile>

#include <memory>

namespace {

constexpr int cFileSize = 100'000'000;
constexpr char cPassword[] = "qovt7k";

bool clientDownloads(ICFtpClient& client)
{
    QByteArray data;
    client.disconnect();
    client.getFileBlocking(QHostAddress::LocalHost, CFTPath::E_TMP, "large", 60000, data);
    return data.size() == cFileSize;
}

bool curlDownloads()
{
    const QString url = QString("ftp://wb3:%1@127.0.0.1/tmp/large").arg(cPassword);
    return QProcess::execute("curl", { "--silent", "--noproxy", "*", "--output", "/tmp/copy", url }) == 0
           && QFile::remove("/tmp/copy");
}

// In turns, so that both meet the same machine.
void downloadByCurl(benchmark::State& state)
{
    const std::unique_ptr<ICLogfile> log(ICLogfile::createLogfile(ICLogfile::E_NullLog, {}, 0));
    const std::unique_ptr<ICFtpClient> client(ICFtpClient::createClient(log.get()));
    double clientMs = 0;
    double curlMs = 0;
    QElapsedTimer timer;
    for (auto _ : state) {
        timer.start();
        bool isComplete = clientDownloads(*client);
        clientMs += double(timer.restart());
        isComplete &= curlDownloads();
        curlMs += double(timer.elapsed());
        if (!isComplete)
            giveUp("a download failed");
    }
    const double times = double(state.iterations());
    reportRatio({ "a download of 100 MB", clientMs / times }, { "curl", curlMs / times }, "ms", 1.5);
}

BENCHMARK(downloadByCurl)->Iterations(10)->Unit(benchmark::kMillisecond);

} // namespace

int main(int argc, char** argv)
{
    QFile file("/tmp/large");
    if (!ownTheNetwork() || !file.open(QIODevice::WriteOnly) || file.write(QByteArray(cFileSize, 'x')) != cFileSize)
        return 1;
    file.close();
    const QCoreApplication application(argc, argv);
    const FtpServer server(FtpServer::plain(cPassword));
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
    return 0;
}
