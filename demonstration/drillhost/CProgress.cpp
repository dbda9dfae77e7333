// The picture is drawn over the one before, so it must fit into a terminal of 80 by 24.
#include "CProgress.h"

#include <algorithm>
#include <string>
#include <unistd.h>

namespace {

constexpr int cColumns = 72;
constexpr int cRows = 19;

constexpr char cHole[] = "\033[2m.\033[0m";
constexpr char cShot[] = "\033[33mo\033[0m";
constexpr char cStage[] = "\033[7m+\033[0m";

int cellOf(double distance, double length, int cells)
{
    return length > 0 ? std::clamp(qRound(distance / length * (cells - 1)), 0, cells - 1) : 0;
}

} // namespace

CProgress::CProgress(FILE* screen, Spots holes, const SBounds& bounds)
    : mpScreen(screen), mHoles(std::move(holes)), mArea(bounds.area())
{
}

void CProgress::show(const Spots& shots, QPointF stage)
{
    if (!isatty(fileno(mpScreen))) {
        while (4 * shots.size() >= (mQuartersShown + 1) * std::max<size_t>(mHoles.size(), 1))
            std::fprintf(mpScreen, "    %zu %% of the holes\n", 25 * ++mQuartersShown);
        return;
    }
    if (std::exchange(mIsDrawn, true))
        std::fprintf(mpScreen, "\r\033[%dA", cRows + 1);
    drawPicture(shots, stage);
    std::fprintf(mpScreen, "    %4zu of %zu holes, the stage (+) is at X %7.3f  Y %7.3f mm\n", shots.size(),
                 mHoles.size(), stage.x(), stage.y());
}

void CProgress::drawPicture(const Spots& shots, QPointF stage) const
{
    const char* cells[cRows][cColumns] = {};
    const auto cellAt = [&](QPointF place) -> const char*& {
        const int row = cellOf(mArea.bottom() - place.y(), mArea.height(), cRows); // y points up
        return cells[row][cellOf(place.x() - mArea.left(), mArea.width(), cColumns)];
    };
    for (const SSpot& hole : mHoles)
        cellAt(hole.place) = cHole;
    for (const SSpot& shot : shots)
        cellAt(shot.place) = cShot;
    cellAt(stage) = cStage;

    std::string picture;
    for (const auto& row : cells) {
        picture += "    ";
        for (const char* cell : row)
            picture += cell ? cell : " ";
        picture += '\n';
    }
    std::fputs(picture.c_str(), mpScreen);
}
