#include "yol/DataInterfaceBase/NameMap.h"

#include "yol/DataInterfaceBase/TROVDIImp.h"

#include <gtest/gtest.h>

using namespace yol;

namespace {

struct Paths : UserNameGeneratorIF {
    std::string modifyUserName(const std::string& name, int kind, std::string&) override {
        return (kind == TROVDIImp::boundaryName ? "/BOUNDARY:" : "/DOMAIN:") + name;
    }
};

} // namespace

TEST(NameMap, MakesPathsOfAnyNameInAFile) {
    NameMap names(std::make_unique<Paths>());
    EXPECT_EQ(names.path("Inlet, main", TROVDIImp::boundaryName), "/BOUNDARY:Inlet main");
    EXPECT_EQ(names.path("Hot/Cold: right = 2", TROVDIImp::domainName), "/DOMAIN:Hot Cold right 2");
    EXPECT_EQ(names.path(" ", TROVDIImp::boundaryName), "/BOUNDARY:Unnamed");
    // Names that differ in the file stay different, and each keeps its path.
    const std::string other = names.path("Inlet: main", TROVDIImp::boundaryName);
    EXPECT_NE(other, "/BOUNDARY:Inlet main");
    EXPECT_EQ(names.path("Inlet: main", TROVDIImp::boundaryName), other);
    EXPECT_EQ(names.regionPath("Inlet, main"), "/BOUNDARY:Inlet main");
}
