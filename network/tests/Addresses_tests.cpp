// The addresses of this host, and the filter for those of peers.
#include "ICAddressFilter.h"
#include "NetworkTest.h"
#include "internal/src/CNetworkAddressesImpl.h"

using testing::HasSubstr;

namespace {

// A host that is also 192.168.1.20/24, where a name is the list of its addresses: "@10.0.0.1@10.0.0.2".
class COfficeHost : public CNetworkAddressesImpl
{
public:
    explicit COfficeHost(ICLogfile* log) : CNetworkAddressesImpl(log)
    {
        QNetworkAddressEntry entry;
        entry.setIp(QHostAddress("192.168.1.20"));
        entry.setPrefixLength(24);
        mAddresses.append({ entry, "eth0" });
    }

private:
    QHostInfo lookUp(const QString& name) override
    {
        QList<QHostAddress> addresses;
        for (const QString& text : name.split('@', Qt::SkipEmptyParts))
            addresses << QHostAddress(text);
        QHostInfo answer;
        answer.setAddresses(addresses);
        return answer;
    }
};

using NetworkAddresses = NetworkTest;

} // namespace

TEST_F(NetworkAddresses, AreThoseOfTheSystem)
{
    log->setNewMode(eTraceStart);
    const std::unique_ptr<ICNetworkAddresses> host(ICNetworkAddresses::createNetworkAddresses(log.get()));
    const auto addresses = host->networtAddresses();
    EXPECT_EQ(addresses.value(0).name, "lo");
    EXPECT_TRUE(addresses.value(0).flags & QNetworkInterface::IsLoopBack);
    EXPECT_TRUE(host->isLocalHost(QHostAddress::LocalHost));
    EXPECT_FALSE(host->isLocalHost(QHostAddress("127.0.0.2")));

    host->update();
    EXPECT_TRUE(host->networtAddresses() == addresses);
    EXPECT_EQ(QString::fromStdString(log.text()).count("network addresses  for this host."), 1);

    QHostAddress address;
    EXPECT_FALSE(host->getHostAddressFromString("100%s.invalid", address));
    EXPECT_THAT(log.text(), HasSubstr("ERROR - The Hostname \"100%s.invalid\" cannot be resolved. -> "));
}

TEST_F(NetworkAddresses, ChooseAmongSeveralAddressesOfANameTheOneInASubnetOfThisHost)
{
    COfficeHost host(log.get());
    const std::pair<QString, QString> cases[] = {
        { "10.0.0.1", "10.0.0.1" },
        { "@10.0.0.2", "10.0.0.2" },
        { "@192.168.2.1@192.168.1.200@192.168.1.201", "192.168.1.200" },
        { "@::1@127.0.0.2@127.0.0.1", "127.0.0.1" },
        { "@10.0.0.1@::ffff:192.168.1.200", "" },
        { "@", "" },
    };
    for (const auto& [text, expected] : cases) {
        QHostAddress address;
        EXPECT_EQ(host.getHostAddressFromString(text, address), !expected.isEmpty()) << text;
        EXPECT_EQ(address.toString(), expected);
    }
    EXPECT_THAT(log.text(), HasSubstr("ERROR - No IP address found for the Hostname \"@\"."));
}

TEST(AddressFilter, AdmitsWhatOneOfItsRulesMatches)
{
    using A = QHostAddress;
    const struct {
        ICFilterRule* rule;
        int type;
        QStringList admitted, rejected;
    } cases[] = {
        { new CSingleAddressRule(A("9.0.0.5")), 1, { "9.0.0.5" }, { "9.0.0.6", "::ffff:9.0.0.5" } },
        { new CAddressRangeRule(A("192.168.1.2"), A("127.0.0.200")),
          2,
          { "127.0.0.200", "128.0.0.0", "192.168.1.2" },
          { "127.0.0.199", "192.168.1.3", "::ffff:128.0.0.0" } },
        { new CAddressRangeRule(A("0.0.0.0"), A("0.0.1.0")), 2, { "0.0.0.0", "0.0.0.255" }, { "0.0.1.1", "::", "" } },
        { new CAddressRangeRule(A("fd00::1:0"), A("fd00::80")),
          2,
          { "fd00::80", "fd00::ff", "fd00::1:0" },
          { "fd00::7f", "fd00::1:1" } },
        { new CAddressRangeRule(A("1.0.0.0"), A("ff00::")), 0, {}, { "1.0.0.0", "ff00::", "" } },
        { new CSubnetRule(A("10.0.0.0"), 8), 3, { "10.255.1.1" }, { "11.0.0.1", "::ffff:10.0.0.1" } },
        { new CSubnetRule(A("fe00::1"), 128), 3, { "fe00::1" }, { "fe00::" } },
        { new CSubnetRule(A("12.0.0.0"), 33), 0, {}, { "12.0.0.0" } },
        { new CSubnetRule(A("12.0.0.0"), -1), 0, {}, { "12.0.0.0" } },
        { new CSubnetRule(A(), 0), 0, {}, { "" } },
    };
    const std::unique_ptr<ICAddressFilter> filter(ICAddressFilter::createAddressFilter());
    EXPECT_FALSE(filter->match(A::LocalHost));
    for (const auto& c : cases) {
        filter->addRule(c.rule);
        EXPECT_EQ(filter->rule(filter->ruleCnt() - 1)->type(), c.type) << filter->ruleCnt();
    }
    for (const auto& c : cases) {
        for (const QString& address : c.admitted + c.rejected)
            EXPECT_EQ(filter->match(A(address)), c.admitted.contains(address)) << address;
    }
    EXPECT_EQ(filter->rule(-1)->type(), 0);
    EXPECT_EQ(filter->rule(filter->ruleCnt())->type(), 0);
}
