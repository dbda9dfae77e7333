// Runs a program to its end, however long that takes, and keeps what it said.
#pragma once

#include <QProcess>

#include <gtest/gtest.h>

struct SProgramResult {
    int status;
    QString output;
    QString errors;
};

inline SProgramResult runProgram(const QString& program, const QStringList& arguments)
{
    QProcess process;
    process.start(program, arguments);
    EXPECT_TRUE(process.waitForFinished(-1)) << qPrintable(program);
    EXPECT_EQ(process.exitStatus(), QProcess::NormalExit) << qPrintable(program);
    return { process.exitCode(), process.readAllStandardOutput(), process.readAllStandardError() };
}
