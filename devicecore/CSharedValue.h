// The base of the configuration elements: values whose copies share one block of fields until one of them is changed.
//
// An element lists its fields and has accessors for them. All else comes from here: ==, !=, isNull(), clear() and the
// stream operators.
//
//     struct CPluginElementData : QSharedData {
//         QString name;
//         i32 priority = 0;
//
//         static constexpr auto fields()
//         {
//             using D = CPluginElementData;
//             return std::make_tuple(&D::name, &D::priority);
//         }
//     };
//
//     class CPluginElement : public CSharedValue<CPluginElement, CPluginElementData>
//
// fields() is the stream format: other programs rely on its order and on the types. Where only some fields make two
// elements different, compared() lists those. An element that extends another one names it as `Base`; it compares and
// streams the base's fields first.
#pragma once

#include <QDataStream>
#include <QList>
#include <QSharedData>
#include <QStringList>

#include <tuple>
#include <type_traits>

namespace SharedValue {

struct CNoBase {
};

template<class Data>
constexpr auto comparedFields(int) -> decltype(Data::compared())
{
    return Data::compared();
}
template<class Data>
constexpr auto comparedFields(long)
{
    return Data::fields();
}

template<class T>
void readField(QDataStream& stream, T& field)
{
    stream >> field;
}

// Not Qt's own reader: that one reserves memory for whatever count a damaged stream claims.
template<class T>
void readField(QDataStream& stream, QList<T>& list)
{
    list.clear();
    qint32 count = 0;
    stream >> count;
    for (; count > 0; --count) {
        T item;
        stream >> item;
        if (stream.status() != QDataStream::Ok)
            return;
        list.append(item);
    }
}

inline void readField(QDataStream& stream, QStringList& list)
{
    readField(stream, static_cast<QList<QString>&>(list));
}

} // namespace SharedValue

template<class Self, class Data, class Base = SharedValue::CNoBase>
class CSharedValue : public Base
{
public:
    bool isNull() const { return static_cast<const Self&>(*this) == Self(); } // as it was created
    void clear() { static_cast<Self&>(*this) = Self(); }

    friend bool operator==(const Self& a, const Self& b)
    {
        if constexpr (mcHasBase) {
            if (static_cast<const Base&>(a) != static_cast<const Base&>(b))
                return false;
        }
        const Data& left = *a.d;
        const Data& right = *b.d;
        const auto areEqual = [&](auto... field) { return ((left.*field == right.*field) && ...); };
        return &left == &right || std::apply(areEqual, SharedValue::comparedFields<Data>(0));
    }

    friend bool operator!=(const Self& a, const Self& b) { return !(a == b); }

    friend QDataStream& operator<<(QDataStream& stream, const Self& value)
    {
        if constexpr (mcHasBase)
            stream << static_cast<const Base&>(value);
        const Data& data = *value.d;
        std::apply([&](auto... field) { ((stream << data.*field), ...); }, Data::fields());
        return stream;
    }

    friend QDataStream& operator>>(QDataStream& stream, Self& value)
    {
        if constexpr (mcHasBase)
            stream >> static_cast<Base&>(value);
        Data& data = *value.d;
        std::apply([&](auto... field) { (SharedValue::readField(stream, data.*field), ...); }, Data::fields());
        return stream;
    }

protected:
    QSharedDataPointer<Data> d { new Data }; // writing through it detaches from the copies

private:
    static constexpr bool mcHasBase = !std::is_same_v<Base, SharedValue::CNoBase>;
};
