// Lets a person play the simulated machine: shows and changes the fields of its panels, while the controller runs.
#include "Fields.h"
#include "Fill.h"
#include "z7tDrives.h"
#include "z7tEtherCatBus.h"

#include <QStringList>
#include <QTextStream>

#include <algorithm>

namespace {

constexpr int cWrongUsage = 2;
constexpr char cUsage[] = R"(usage: panel PANEL [FIELD [VALUE]]

  board       inputs, outputs and mishaps of the board     platform/board/z7tBoard.h
  drive N     a drive and its axis; it sits in slot 2N     platform/board/z7tDrives.h
  slot N      the same, by its slot on the drive bus
  ethercat    the bus and its distance sensor              platform/ethercat/z7tEtherCatBus.h
  slave N     one of its slaves

  panel drive 0                        shows the fields of drive 0
  panel drive 0 objects                shows a whole array; objects.209 is one element
  panel drive 0 raiseFault 26          gives the drive a fault
  panel board inputs.0 0x0707070F      switches input 3 on
  panel slave 1 isPulled 1             pulls a slave)";

constexpr struct {
    const char* name;
    int count; // 0: there is only one, and it has no number
    Fields (*fields)(int number);
} cPanels[] = {
    { "board", 0, boardFields },
    { "drive", cBusSlots / 2, [](int drive) { return driveFields(2 * drive); } },
    { "slot", cBusSlots, driveFields },
    { "ethercat", 0, etherCatFields },
    { "slave", cEtherCatSlaves, slaveFields },
};

int refuse(const QString& text)
{
    QTextStream(stderr) << text << '\n';
    return cWrongUsage;
}

template<typename Number>
QString textOf(Number value)
{
    return std::is_signed_v<Number> ? toText(value) : fill("%1 (0x%2)", value, hex(u64(value), 8));
}

// False when the text is no number of this type. A leading 0 doesn't make it octal.
template<typename Number>
bool store(std::atomic<Number>& field, const QString& text)
{
    const int base = text.contains("0x") ? 16 : 10;
    bool ok = false;
    std::conditional_t<std::is_signed_v<Number>, i64, u64> number = 0;
    if constexpr (std::is_signed_v<Number>)
        number = text.toLongLong(&ok, base);
    else
        number = text.toULongLong(&ok, base);
    if (!ok || number != static_cast<Number>(number))
        return false;
    field = static_cast<Number>(number);
    return true;
}

// Without a name all fields, but for the hundreds of a drive's objects.
bool isMeant(const SField& field, const QString& name)
{
    const QString array = field.name.section('.', 0, 0);
    return name.isEmpty() ? array != "objects" : name == field.name || name == array;
}

int play(const Fields& all, const QStringList& words)
{
    Fields fields;
    std::copy_if(all.begin(), all.end(), std::back_inserter(fields),
                 [&](const SField& field) { return isMeant(field, words.value(0)); });
    if (fields.empty())
        return refuse(fill("panel: there is no field \"%1\" on this panel.", words[0]));

    if (words.size() < 2) {
        for (const SField& field : fields) {
            const QString value = std::visit([](auto* number) { return textOf(number->load()); }, field.value);
            QTextStream(stdout) << field.name << " = " << value << '\n';
        }
        return 0;
    }
    if (fields.size() > 1)
        return refuse(fill("panel: name one field to change, such as %1.", fields[0].name));
    if (!std::visit([&](auto* number) { return store(*number, words[1]); }, fields[0].value))
        return refuse(fill("panel: \"%1\" is no value for %2.", words[1], fields[0].name));
    return 0;
}

} // namespace

int main(int argc, char** argv)
{
    QStringList words;
    for (int i = 1; i < argc; ++i)
        words += QString::fromLocal8Bit(argv[i]);

    for (const auto& panel : cPanels) {
        if (words.value(0) != panel.name)
            continue;
        bool isNumber = false;
        const int number = words.value(1).toInt(&isNumber);
        if (panel.count > 0 && (!isNumber || number < 0 || number >= panel.count))
            return refuse(fill("panel: a %1 has a number from 0 to %2.", panel.name, panel.count - 1));
        const QStringList rest = words.mid(panel.count > 0 ? 2 : 1);
        return rest.size() > 2 ? refuse(cUsage) : play(panel.fields(number), rest);
    }
    return refuse(cUsage);
}
