#include <gtest/gtest.h>

#include "nicmgr/backend/port_cache.h"
#include "nicmgr/ground/addresses.h"
#include "nicmgr/ground/state.h"
#include "nicmgr/hostinfo/interfaces.h"
#include "tests/support/machine.h"

TEST(NicLookups, FindAnInterfaceByItsIndexAndCountThePortsThatHaveOne) {
    Machine machine;
    gLibLoaded = true;
    CNA_INTERFACE_ATTR named{}, found{};
    ASSERT_EQ(findInterfaceFromIfName("eth8", named), CNA_STATUS_OK);
    ASSERT_EQ(findInterfaceFromIfIndex(0, found), CNA_STATUS_OK);
    EXPECT_STREQ(found.Name, known_interfaces()->back().Name)
        << "only demo files have indexes; the last wins";
    EXPECT_EQ(findInterfaceFromIfIndex(9999, found), CNA_STATUS_NOT_FOUND);

    CacheDraft cache;
    cache.ports = {std::make_shared<CacheCNAPort>(), std::make_shared<CacheCNAPort>()};
    cache.ports[1]->PortInterface = named;
    EXPECT_EQ(getNumNicCNAPorts(), 1u);
    EXPECT_EQ(getNumFcoeCNAPorts(), 2u);
}

TEST(NicProperties, ValuesReadBackAsTheyWereSet) {
    PropertyFile file("number=0\nname=0\nold=192.168.1.1\nnew=fe80::1\n");
    const CNA_WWN wwn = {{0x21, 0, 0xB4, 0xC0, 0x4A, 7, 0, 2}};
    EXPECT_EQ(cnaDemoSetWWN(file, "other", wwn), CNA_STATUS_NO_PROPERTY);
    EXPECT_EQ(cnaDemoSetWWN(file, "name", wwn), CNA_STATUS_OK);
    EXPECT_EQ(cnaDemoSetINT32(file, "number", -5), CNA_STATUS_OK);
    for (const char* key : {"old", "new"}) {
        CNA_IPADDR before, after;
        cnaDemoGet(file, key, before);
        EXPECT_EQ(cnaDemoSetIPADDR(file, key, before), CNA_STATUS_OK);
        cnaDemoGet(file, key, after);
        EXPECT_EQ(text_of(after), text_of(before));
    }
    EXPECT_EQ(
        file.text(),
        "number=-5\nname=2100b4c04a070002\nold=c0a8:0101:0\nnew=fe80:0000:0000:0000:0000:0000:0000:0001:1\n");
    i32 number = 0;
    EXPECT_EQ(cnaDemoGetINT32(file, "number", number), CNA_STATUS_OK);
    EXPECT_EQ(number, -5);
}

TEST(NicProperties, ALineMayEndWithACarriageReturn) {
    PropertyFile file("name=first card\r\nempty=\r\n");
    ASSERT_TRUE(file.find("name") && file.find("empty"));
    EXPECT_EQ(*file.find("name"), "first card");
    EXPECT_EQ(*file.find("empty"), "");
}

TEST(NicProperties, AValueThatLooksLikeAKeyIsNone) {
    PropertyFile file("alias=count\ncount=1\nbare\n");
    ASSERT_TRUE(file.find("count"));
    EXPECT_EQ(*file.find("count"), "1");
    file.set("count", "2");
    file.set("bare", "3");
    EXPECT_EQ(file.text(), "alias=count\ncount=2\nbare=3\n");
}
