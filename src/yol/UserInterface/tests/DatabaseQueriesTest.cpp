#include "yol/UserInterface/DatabaseQueries.h"

#include "yol/Error/Escapes.h"
#include "yol/UserInterface/tests/InterfaceFixture.h"

#include <gtest/gtest.h>

using namespace yol;

namespace {

// Of the paths, the category, the notes and the numbers of all objects: those that may have changed since the last
// call.
std::string findChanges() {
    static Names before(4);
    std::string question = "versions", changed;
    for (const char* request : {"paths\tBOX", "category\tvolume", "forall\tNote", "forall\tX"})
        question += '\t' + withEscapes(request);
    std::istringstream answer(answerDatabaseQuery(question));
    std::string version;
    for (size_t i = 0; std::getline(answer, version); ++i)
        if (std::exchange(before.at(i), version) != version)
            changed += "pcnx"[i];
    return changed;
}

} // namespace

TEST_F(InterfaceFixture, TellsWhichListsMayHaveChanged) {
    TypeDefinitions::instance().load(
        {{"boxes",
          "RULES:\nOBJECT: BOX\nCategories = volume, deletable\nParameters = Note\nEND\nPARAMETER: Note\nEND\nEND"}});
    const std::pair<const char*, const char*> steps[] = {
        {"", "pcnx"}, // asked for the first time
        {"", "x"},    // the units may have changed
        {"PLANE:P\n X = 1\nEND\n", "x"},
        {"BOX:B\nEND\n", "pcnx"},
        {"BOX:B\n Note = new\nEND\n", "nx"},
        {"BOX:B\n Note = new\nEND\n", "x"},
        {"> delete B\n", "pcnx"},
    };
    for (const auto& [text, changed] : steps) {
        ZAQCoreAPI::instance()->processZAQ(text, zaqUpdateNormal);
        EXPECT_EQ(findChanges(), changed) << text;
    }
}
