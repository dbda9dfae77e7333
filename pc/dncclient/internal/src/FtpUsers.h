// The controller's FTP users, and the file that holds their passwords.
#pragma once

#include <QString>

#include <array>
#include <optional>

// By NZor7Comm::EFtpUser.
constexpr std::array<const char*, 5> cFtpUserNames = { "wb3", "root", "admin", "oem", "user" };

// Read for each login and kept nowhere. None when the file doesn't tell; `error` names it then.
std::optional<QString> readFtpPassword(const QString& userName, QString& error);
