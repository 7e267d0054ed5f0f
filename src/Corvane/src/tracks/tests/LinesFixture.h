/*
 * Lets a test change one object through session text and then measure the lines, ranges and drawn
 * parts that result. A test first sets the path, which the methods for changing and measuring the
 * object use. Failed changes do not stop the test but collect as errors, and a test must claim
 * them with expectError before it ends.
 */
#pragma once

#include "Corvane/src/loading/tests/EngineFixture.h"
#include "yol/GeomDataAccess/Locations.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/Utilities/ZAQPath.h"
#include "yol/Viewer/ViewerInterface.h"

namespace yol {

// Changes one object of lines, and measures them.
class LinesFixture : public EngineFixture {
  protected:
    LinesFixture() { run("VIEW: View 1\nEND\nVIEWPORT MANAGER:\n  Viewport 1 View = View 1\nEND\n"); }

    // Parameters with ';' between them. Failures go to `errors`.
    void set(const std::string& parameters) {
        // Each level of the path opens a block and needs its own END. For "/PARTICLE TRACK:Text"
        // the text is "PARTICLE TRACK:Text", the parameters and one END.
        std::string text;
        const ZAQPath levels(path);
        for (int i = 0; i < levels.size(); ++i)
            text += levels.getType(i) + ":" + levels.getName(i) + "\n";
        text += StringUtilities::replaceSubstring(parameters, ";", "\n") + "\n";
        for (int i = 0; i < levels.size(); ++i)
            text += "END\n";
        try {
            run(text);
        } catch (const Error& error) {
            errors.push_back(error.getMessage());
        }
    }
    // Looks at the last error, but clears earlier ones with it, so call it right after the change
    // that should fail.
    void expectError(const std::string& part) {
        ASSERT_FALSE(errors.empty()) << part;
        EXPECT_NE(errors.back().find(part), std::string::npos) << errors.back();
        errors.clear();
    }
    // An error that no expectError has claimed fails the test here.
    void TearDown() override { EXPECT_EQ(errors, std::vector<std::string>()); }

    GeometricZAQObject& object() const { return *GeometricZAQObject::find(path); }

    struct Measures {
        double length = 0, longestSegment = 0;
        int pieces = 0;
    };
    Measures measure() const {
        Measures sum;
        for (const Geometry* geometry : object().getGeometry()) {
            const IntYOLVector& ends = geometry->getLines();
            const Triplet* const vertices = geometry->getVertices().data();
            // The ends come in pairs of vertex indices, one pair for each segment.
            for (size_t i = 0; i < ends.size(); i += 2) {
                const double length = (vertices[ends[i + 1]] - vertices[ends[i]]).length();
                sum.length += length;
                sum.longestSegment = std::max(sum.longestSegment, length);
                // A segment that does not start where the one before it ended begins a new piece:
                // 0 1 1 2 3 4 has two pieces.
                sum.pieces += i == 0 || ends[i] != ends[i - 1];
            }
        }
        return sum;
    }
    std::pair<float, float> range(const std::string& variable) const {
        return object().getVariableRangeForType("Local", variable, VarType::Current, VarLocation::Vertex);
    }
    void expectRange(const std::string& variable, double min, double max, double tolerance) const {
        EXPECT_NEAR(range(variable).first, min, tolerance) << variable;
        EXPECT_NEAR(range(variable).second, max, tolerance) << variable;
    }
    std::set<int> drawnParts() const { // see LineSubObject
        std::set<int> parts;
        for (const ViewerObjectInfo& drawn : ViewerInterface::instance()->getObjects(path))
            parts.insert(drawn.subObject);
        return parts;
    }
    // These belong to some object, so tests use them to see that nothing is left after an unload
    // or a delete.
    static std::vector<std::string> relatedVariables() {
        std::vector<std::string> names;
        for (const ZAQObject* variable : ObjectDB::instance()->getAllObjectsByCategory("variable"))
            if (!variable->getValue("Related Object").empty())
                names.push_back(variable->getName());
        return names;
    }

    std::string path;
};

} // namespace yol
