/*
 * Tests how TypeDefinitions resolves a text of definitions, and that a bad text leaves the loaded
 * types as they were. The fixture is made anew for each test, so each one loads planes itself.
 */
#include "yol/ZAQAPI/ZAQAPI.h"

#include "yol/Exception/Exceptions.h"
#include "yol/ZAQAPI/TypeDefinitions.h"

using namespace yol;

namespace {

class TypeDefinitionsTest : public testing::Test {
  protected:
    void load(const std::string& text) { definitions.load({{"test.zaq", text}}); }
    // Gives "" when the text loads. Exceptions other than zaq::invalid get through and fail the
    // test.
    std::string errorOf(const std::string& text) {
        try {
            load(text);
        } catch (const zaq::invalid& error) {
            return error.getMessage();
        }
        return "";
    }
    TypeDefinitions definitions;
};

// PLANE uses X and the group Faces before they are defined, and gives X a default of its own.
const char* const planes = R"(
RULES:
  OBJECT: PLANE
    Class = PlaneZAQObject
    Categories = surface, deletable, geometry
    Events = top, geometry, render
    Parameters = X, @Faces
    PARAMETER: X
      Default Value = 0 [m]
    END
  END
  OBJECT: INTERNAL PLANE
    Same As = PLANE
    Not In Categories = deletable
  END
  GROUP: Faces
    Parameters = Draw Faces
  END
  PARAMETER: X
    Parameter Type = Real
  END
  PARAMETER: Draw Faces
    Parameter Type = Logical
    Default Value = On
    Event = render
  END
END
)";

} // namespace

TEST_F(TypeDefinitionsTest, ReadsTypesInAnyOrder) {
    load(planes);
    const auto plane = definitions.find("PLANE");
    ASSERT_TRUE(plane);
    // X, and Draw Faces that comes in through @Faces.
    ASSERT_EQ(plane->parameters.size(), 2u);
    EXPECT_EQ(plane->parameters[0]->defaultValue, "0 [m]");
    EXPECT_EQ(plane->parameters[0]->type, "Real");
    // The default given within PLANE doesn't reach the general X.
    EXPECT_EQ(definitions.findParameter("X")->defaultValue, "");
    EXPECT_EQ(definitions.getTypesByCategory("geometry"), (Names{"INTERNAL PLANE", "PLANE"}));
    EXPECT_EQ(definitions.getTypesByCategory("deletable"), Names{"PLANE"});
    EXPECT_EQ(definitions.find("INTERNAL PLANE")->className, "PlaneZAQObject");
}

TEST_F(TypeDefinitionsTest, BadDefinitionsAreToldWithTheirLineAndChangeNothing) {
    load(planes);
    EXPECT_EQ(errorOf("RULES:\n  OBJECT: A\n    Clas = B\n  END\nEND"),
              "test.zaq, line 2: 'Clas' is not a known setting.");
    EXPECT_EQ(errorOf("RULES:\n\n  nonsense\nEND"), "test.zaq, line 3: Syntax error near 'nonsense'.");
    EXPECT_NE(errorOf("RULES:\n OBJECT: A\n Parameters = Z\n END\nEND"), "");
    EXPECT_NE(errorOf("RULES:\n OBJECT: A\n Same As = A\n END\nEND"), "");
    EXPECT_NE(errorOf("RULES:\n OBJECT: A"), "");
    EXPECT_EQ(definitions.getTypes().size(), 2u);
}
