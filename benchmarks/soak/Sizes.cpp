#include "Sizes.h"

#include "Fill.h"
#include "Report.h"
#include "TestFiles.h"

namespace {

constexpr int cNoiseKb = 256;  // the allocator takes and gives back in larger steps
constexpr int cNoiseFiles = 1; // which may be open for a moment

int kilobytes(const QByteArray& status, const QByteArray& key)
{
    return std::atoi(status.mid(status.indexOf(key) + key.size()));
}

} // namespace

QString Sizes::sample(qint64 pid)
{
    const QString folder = fill("/proc/%1/", pid);
    const QByteArray status = readFile(folder + "status");
    const auto files = QDir(folder + "fd").entryList(QDir::AllEntries | QDir::System | QDir::NoDotAndDotDot);
    const Size size = { kilobytes(status, "RssAnon:"), int(files.size()) };
    mLives.emplace(pid, Life { size, size }).first->second.late = size;
    mPeakKb = std::max(mPeakKb, kilobytes(status, "VmHWM:"));
    return fill("  %1 %2", mName, size.ownKb);
}

void Sizes::report() const
{
    Life worst = mLives.begin()->second;
    int moreFiles = 0;
    for (const auto& [pid, life] : mLives) {
        if (life.growthKb() > worst.growthKb())
            worst = life;
        moreFiles = std::max(moreFiles, life.late.files - life.early.files);
    }
    Report::judge(
        worst.late.ownKb > 0 && worst.growthKb() <= cNoiseKb && moreFiles <= cNoiseFiles
            && (mLimitMb == 0 || mPeakKb < mLimitMb * 1024),
        fill("%1: resident %2 KB at most; its own data %3 early and %4 late where they grew most; %5 more open files",
             mName, mPeakKb, worst.early.ownKb, worst.late.ownKb, moreFiles));
}
