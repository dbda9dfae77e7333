// The options of motionctl as its main() gets them.
#pragma once

#include <string>
#include <vector>

class Arguments
{
public:
    explicit Arguments(std::vector<std::string> options) : mTexts(std::move(options))
    {
        mTexts.insert(mTexts.begin(), "motionctl");
        for (std::string& text : mTexts)
            mPointers.push_back(text.data());
    }
    Arguments(const Arguments&) = delete;
    Arguments& operator=(const Arguments&) = delete;

    int argc() const { return static_cast<int>(mPointers.size()); }
    char** argv() { return mPointers.data(); }

private:
    std::vector<std::string> mTexts;
    std::vector<char*> mPointers;
};
