// The trace file of krt88Dnc: every command and its response as a line, behind a common number.
#pragma once

#include "ICLogfile.h"
#include "NKrt88Dnc.h"

#include <memory>

class CKrt88Trace
{
public:
    CKrt88Trace(); // begins the file anew

    void command(const NKrt88Dnc::SHandleCmd& cmd, bool hasAccess); // false: only the header counts
    void response(const NKrt88Dnc::SHandleResp& resp);

private:
    const std::unique_ptr<ICLogfile> mpLogfile;
    u32 mCount = 0;
};
