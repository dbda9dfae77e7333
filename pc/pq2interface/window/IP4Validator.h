// Checks a dotted IPv4 address while it is typed.
#pragma once

#include <QValidator>

class IP4Validator : public QValidator
{
public:
    using QValidator::QValidator;

    State validate(QString& input, int&) const override
    {
        constexpr int cParts = 4;
        if (input.isEmpty())
            return Acceptable;
        const QStringList parts = input.split('.');
        if (parts.size() > cParts || !std::all_of(parts.begin(), parts.end(), isEmptyOrByte))
            return Invalid;
        return parts.size() == cParts && !parts.contains(QString()) ? Acceptable : Intermediate;
    }

private:
    static bool isEmptyOrByte(const QString& part)
    {
        bool isNumber = false;
        const int value = part.toInt(&isNumber);
        return part.isEmpty() || (isNumber && value >= 0 && value <= 255);
    }
};
