#pragma once

#include "testing/TestFolder.h"
#include "yol/DataInterface/TROVDI.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/DataInterfaceBase/UserNameGeneratorIF.h"

#include <cstdlib>
#include <filesystem>

namespace yol {

// Object paths as the engine makes them.
class TestNames : public UserNameGeneratorIF {
  public:
    explicit TestNames(const std::string& caseName) : prefix_("/DATA READER/CASE:" + caseName + "/") {}

    std::string modifyUserName(const std::string& name, int kind, std::string& suffixTag) override {
        static const char* types[] = {
            "DOMAIN:",     "SUBDOMAIN:",   "BOUNDARY:",    "",           "",           "RES PARTICLE TRACK:",
            "COMPOSITE:",  "PRIMITIVE2D:", "PRIMITIVE3D:", "COMPOSITE:", "COMPOSITE:", "PARTICLE CLOUD:",
            "RES SURFACE:"};
        suffixTag = TROVDIImp::getNameSuffixTag(kind >= 6 && kind <= 10 ? 3 : kind);
        return *types[kind] ? prefix_ + types[kind] + name : name;
    }

  private:
    std::string prefix_;
};

// Opens sample files in a folder of its own and closes all cases at the end.
class SampleFixture : public FolderTest {
  protected:
    ~SampleFixture() override { di.terminate(); }

    int open(const std::string& file, const std::string& caseName, int openMode = TROVDI::replaceCases,
             int multiConfigMode = 0) {
        return di.initialize(folder + file, -1, openMode, multiConfigMode, false, false,
                             trovdi::DIInterfaceType::unknown, new TestNames(caseName), caseName, false);
    }

    static std::string path(const std::string& caseName, const std::string& rest) {
        return "/DATA READER/CASE:" + caseName + "/" + rest;
    }

    TROVDI& di = *TROVDI::instance();
};

} // namespace yol
