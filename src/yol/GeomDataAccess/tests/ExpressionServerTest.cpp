/*
 * Checks that expressions find variables, named expressions and locations in the object model. The
 * types must be loaded before the objects that use them are read, and the server registered before
 * the evaluator is asked. Evaluator, calculator and database are shared by the whole process, so
 * the test resets them at its end.
 */
#include "yol/GeomDataAccess/ExpressionServer.h"

#include "yol/Expressions/ExpressionEvaluator.h"
#include "yol/GeomDataAccess/FunctionCalculator.h"
#include "yol/Units/UnitsConverter.h"
#include "yol/ZAQAPI/TypeDefinitions.h"
#include "yol/ZAQCore/GenericZAQObject.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ZAQCoreAPI.h"

#include <gtest/gtest.h>

using namespace yol;

// The object model's names mean in expressions what they should.
TEST(ExpressionServer, AnswersFromTheObjectModel) {
    TypeDefinitions::instance().clear();
    TypeDefinitions::instance().load({{"types", R"(
RULES:
  OBJECT: LIBRARY
  END
  OBJECT: WYL
  END
  OBJECT: EXPRESSIONS
    Parameters = *
  END
  OBJECT: SCALAR VARIABLE
    Categories = variable
    Parameters = Base Units
  END
  OBJECT: VECTOR VARIABLE
    Categories = variable, vector-variable
    Parameters = Base Units
  END
  OBJECT: PLANE
    Categories = geometry
  END
  PARAMETER: Base Units
    Parameter Type = String
  END
END
)"}});
    GenericZAQObject::registerBaseType();
    ExpressionServer server;
    server.registerWithEvaluator();
    FunctionCalculator::instance();
    ZAQCoreAPI::instance()->processZAQ(R"(
LIBRARY:
  WYL:
    EXPRESSIONS:
      Head = 0.5 * Density * Velocity^2
      Half-Life = 3 [s]
    END
  END
END
SCALAR VARIABLE: Density
  Base Units = kg m^-3
END
SCALAR VARIABLE: Stress on inlet-1
  Base Units = Pa
END
VECTOR VARIABLE: Velocity
  Base Units = m s^-1
END
PLANE: Plane 1
END
)",
                                       zaqUpdateNormal);
    const auto unitsOf = [](const std::string& text) {
        return UnitsConverter::instance().getBaseUnitName(ExpressionEvaluator::getDimensions(text, ""));
    };
    // Density * Velocity^2 is kg m^-3 * m^2 s^-2, which is Pa, so the sum is allowed only if
    // "Stress on inlet-1" is read as one name, with its spaces and hyphen. Over an area, Pa * m^2
    // gives N.
    EXPECT_EQ(unitsOf("Head + Stress on inlet-1"), "Pa");
    EXPECT_EQ(unitsOf("areaInt(Head)@Plane 1"), "N");
    EXPECT_EQ(ExpressionEvaluator::evalSingleValue("2 * Half-Life", "").getValUnitsString(), "6 [s]");
    // Head is replaced by what its formula takes and isn't listed itself.
    EXPECT_EQ(ExpressionEvaluator::getVariablesUsed("Head", true, ""), (std::set<std::string>{"Density", "Velocity"}));

    FunctionCalculator::instance(true);
    ObjectDB::instance()->clear();
    // The server is a local object, so the evaluator must let go of it before the test returns. A
    // failed EXPECT doesn't end the test, so these lines are still reached.
    ExpressionEvaluator::setExpressionStore(nullptr);
    ExpressionEvaluator::setExpressionVariables(nullptr);
    ExpressionEvaluator::setExpressionCoordinates(nullptr);
    ExpressionEvaluator::setExpressionLocators(nullptr);
}
