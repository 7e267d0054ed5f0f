/*
 * Gives turbo tests short calls to load a machine, set objects by command text and read values
 * back. loadMachine() has to come first, since domain() and setDomain() build their paths from the
 * case name it stores. Messages gather in lists that wasTold() empties and that TearDown()
 * requires to be empty.
 */
#pragma once

#include "Corvane/src/loading/tests/EngineFixture.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/Utilities/StringUtilities.h"

#include <numbers>

namespace yol {

using std::numbers::pi;

class TurboFixture : public EngineFixture {
  protected:
    // Doesn't start turbo mode; a test that needs it runs the command afterwards, as initAnnulus()
    // does.
    void loadMachine(const std::string& name, std::string (*write)(const std::string&, int64_t), int64_t cells = 2000) {
        caseName = "Case " + name;
        load(name + ".res", write, "", cells);
    }
    void initAnnulus() {
        loadMachine("annulus", resultswriter::writeAnnulus);
        run("> turbo init\n");
    }
    std::string domain(const std::string& name) const { return "/DATA READER/CASE:" + caseName + "/DOMAIN:" + name; }

    // Parameters are joined by ";".
    static void make(const std::string& object, const std::string& parameters) {
        run(object + "\n" + StringUtilities::replaceSubstring(parameters, ";", "\n") + "\nEND\n");
    }
    void setDomain(const std::string& name, const std::string& parameters) const {
        // Three objects are open, one inside the other: two END lines come from here, the third
        // from make().
        make("DATA READER:\nCASE:" + caseName + "\nDOMAIN:" + name, parameters + "\nEND\nEND");
    }

    // At the vertices of an object, domain after domain.
    static std::vector<float> along(const std::string& object, const std::string& variable) {
        // A domain without a scalar variable of this name adds nothing, so the list can be shorter
        // than the object has points, or empty.
        std::vector<float> all;
        for (Geometry* geometry : GeometricZAQObject::find(object)->getGeometry())
            if (const auto* values = dynamic_cast<ScalarVariable*>(geometry->getVariable(variable)))
                for (size_t i = 0; i < values->getFloatValues().size(); ++i)
                    all.push_back(values->getFloatValues()[i]);
        return all;
    }

    // Everywhere on a location; the expression's units are left out.
    static void expectEqual(const std::string& location, const std::string& one, const std::string& other,
                            double tolerance) {
        EXPECT_LE(evaluate("maxVal(abs(" + one + " - (" + other + ")))@" + location), tolerance)
            << one << " on " << location;
    }

    // Has the user been told so since the last question?
    bool wasTold(const std::string& part) {
        // Both lists are emptied whether the text is found or not, so one call has to cover what a
        // step has reported.
        const std::string all = StringUtilities::vectorToString(std::exchange(errors, {}), '\n') +
                                StringUtilities::vectorToString(std::exchange(warnings, {}), '\n');
        EXPECT_NE(all.find(part), std::string::npos) << all;
        return all.find(part) != std::string::npos;
    }
    void TearDown() override {
        EXPECT_EQ(errors, Names());
        EXPECT_EQ(warnings, Names());
    }

    std::string caseName;
};

} // namespace yol
