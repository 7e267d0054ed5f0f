/*
 * Runs the variables and print actions from their command text, as processAndInvoke receives it.
 * Both tests load the extension data first. The first follows two variables through the shared
 * ZAQCoreAPI, the second expects print to throw before a picture is made.
 */
#include "yol/ActionFunctions/PrintExecutor.h"
#include "yol/ActionFunctions/VariablesExecutor.h"
#include "yol/Exception/Exceptions.h"
#include "yol/ZAQAPI/ZAQAPI.h"
#include "yol/ZAQCore/GenericZAQObject.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ZAQCoreAPI.h"

using namespace yol;

TEST(VariablesExecutor, SetsTheKindOfAllVariablesThatHaveIt) {
    ZAQAPI().loadExtensionData();
    ZAQObject::registerBaseTypeWithFactory(new GenericZAQObject, "VariableZAQObject");
    ZAQCoreAPI& core = *ZAQCoreAPI::instance();
    // Pressure has hybrid values and V does not say so, hence the Hybrid action must pass V by.
    core.processZAQ("SCALAR VARIABLE: Pressure\n  Has Hybrid Values = Yes\nEND\nUSER VECTOR VARIABLE: V\nEND",
                    zaqUpdateNormal);
    VariablesExecutor variables;
    variables.processAndInvoke("variables Boundary Values = Hybrid");
    EXPECT_EQ(core.getObjectByPath("/SCALAR VARIABLE:Pressure")->getValue("Boundary Values"), "Hybrid");
    EXPECT_EQ(core.getObjectByPath("/USER VECTOR VARIABLE:V")->getValue("Boundary Values"), "Conservative");
    variables.processAndInvoke("variables Boundary Values = Conservative");
    EXPECT_EQ(core.getObjectByPath("/SCALAR VARIABLE:Pressure")->getValue("Boundary Values"), "Conservative");
    EXPECT_THROW(variables.processAndInvoke("variables Boundary Values = Red"), zaq::invalid);
    // The objects live in a singleton and would otherwise still be there for later tests.
    ObjectDB::instance()->clear();
}

TEST(PrintExecutor, RefusesWhatCannotBecomeAPicture) {
    ZAQAPI().loadExtensionData();
    PrintExecutor print;
    EXPECT_THROW(print.processAndInvoke("print /no/such/folder/a.png"), file::error);
    // The folder exists here, so it is the negative width that is refused.
    EXPECT_THROW(print.processAndInvoke("print /tmp/a.png, Width=-5"), zaq::invalid);
    // Colour is not among the names that PrintSettings accepts.
    EXPECT_THROW(print.processAndInvoke("print /tmp/a.png, Colour=red"), zaq::invalid);
}
