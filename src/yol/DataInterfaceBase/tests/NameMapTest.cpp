/*
 * Checks how names from a file become object paths, with a simple generator that only puts a
 * prefix before the name. What the tests see beyond that prefix, such as replaced characters and
 * distinct paths for clashing names, is therefore the work of NameMap.
 */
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
    // Both names would be cleaned to "Inlet main", which the first one already holds.
    EXPECT_NE(other, "/BOUNDARY:Inlet main");
    EXPECT_EQ(names.path("Inlet: main", TROVDIImp::boundaryName), other);
    EXPECT_EQ(names.regionPath("Inlet, main"), "/BOUNDARY:Inlet main");
}

TEST(NameMap, LeavesEachNameToWhatTheFileCallsSo) {
    for (const int otherKind : {TROVDIImp::boundaryName, TROVDIImp::domainName}) {
        NameMap names(std::make_unique<Paths>());
        for (const char* name : {"wall:1", "wall 1"})
            names.keep(name);
        // Cleaning "wall:1" gives "wall 1", a name that the file uses itself. It must stay free
        // for its owner even though "wall:1" asks first, whichever kind that is.
        EXPECT_FALSE(names.path("wall:1", otherKind).ends_with(":wall 1"));
        EXPECT_EQ(names.path("wall 1", TROVDIImp::boundaryName), "/BOUNDARY:wall 1");
        EXPECT_EQ(names.path("wall:2", TROVDIImp::boundaryName), "/BOUNDARY:wall 2"); // nothing else is called so
    }
}
