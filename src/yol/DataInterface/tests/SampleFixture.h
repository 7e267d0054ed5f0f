/*
 * Gives the reader tests a folder, a way to open sample files and the names to expect. open hands
 * the reader a TestNames, and path builds strings by the same scheme, so the two prefixes must
 * stay equal.
 */
#pragma once

#include "testing/TestFolder.h"
#include "yol/DataInterface/TROVDI.h"
#include "yol/DataInterfaceBase/DIFailure.h"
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
        // Indexed by kind, which must be 0 to 12; an empty entry leaves the name without a path.
        // Kind 2 turns Inlet of case E into /DATA READER/CASE:E/BOUNDARY:Inlet.
        static const char* types[] = {
            "DOMAIN:",     "SUBDOMAIN:",   "BOUNDARY:",    "",           "",           "RES PARTICLE TRACK:",
            "COMPOSITE:",  "PRIMITIVE2D:", "PRIMITIVE3D:", "COMPOSITE:", "COMPOSITE:", "PARTICLE CLOUD:",
            "RES SURFACE:"};
        // Kinds 6 to 10 share the tag of kind 3.
        suffixTag = TROVDIImp::getNameSuffixTag(kind >= 6 && kind <= 10 ? 3 : kind);
        return *types[kind] ? prefix_ + types[kind] + name : name;
    }

  private:
    std::string prefix_;
};

// Opens sample files in a folder of its own and closes all cases at the end.
class SampleFixture : public FolderTest {
  protected:
    // di is the one shared instance, so cases left open would reach the next test. This runs
    // before the destructor of FolderTest.
    ~SampleFixture() override { di.terminate(); }

    TROVDIImp* open(const std::string& file, const std::string& caseName, TROVDI::OpenMode mode = TROVDI::replaceCases,
                    bool lastConfigurationOnly = false) {
        DIOpenOptions options{.file = folder + file, .caseName = caseName};
        options.generator = std::make_unique<TestNames>(caseName);
        options.lastConfigurationOnly = lastConfigurationOnly;
        return &di.initialize(std::move(options), mode);
    }

    // The code of what the work throws; 0 when it succeeds.
    template <class F>
    static int codeOf(F work) {
        // Exceptions of other types pass through and fail the test.
        try {
            work();
            return 0;
        } catch (const trovdi::DIFailure& failure) {
            return failure.code;
        }
    }

    static std::string path(const std::string& caseName, const std::string& rest) {
        return "/DATA READER/CASE:" + caseName + "/" + rest;
    }

    TROVDI& di = *TROVDI::instance();
};

} // namespace yol
