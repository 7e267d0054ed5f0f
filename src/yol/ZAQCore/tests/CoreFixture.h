/*
 * Sets up a small command language for the core tests: type definitions from a text, a prototype
 * that logs its calculations, and a sink that collects reported errors. The definitions, database,
 * undo stacks and actions are singletons that outlive a test, so the constructor loads and
 * registers anew and the destructor empties what the test filled. Tests send text through run or
 * errorOf and look at the result with value, wholeState and takeCalculated.
 */
#pragma once

#include "yol/Error/ErrorReporter.h"
#include "yol/Exception/Exceptions.h"
#include "yol/ZAQAPI/TypeDefinitions.h"
#include "yol/ZAQCore/ActionRegistry.h"
#include "yol/ZAQCore/CoreExecutors.h"
#include "yol/ZAQCore/GenericZAQObject.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/SchedulerObject.h"
#include "yol/ZAQCore/ZAQCoreAPI.h"
#include "yol/ZAQCore/ZAQInterface.h"

namespace yol {

// An empty model with a few small object types, whose calculations are written down.
//
// PLANE: events top, geometry, render; "X" (top), "Colour" (render), "Location List" names other objects.
// Its geometry fails when "X" is "bad".
class CoreFixture : public testing::Test, public ErrorSinkIF {
  protected:
    CoreFixture() {
        ErrorReporter::instance().setSink(this);
        TypeDefinitions::instance().clear();
        TypeDefinitions::instance().load({{"types", definitions}});
        GenericZAQObject::registerBaseType();
        ZAQObject::registerBaseTypeWithFactory(new Plane, "Plane");
        registerCoreExecutors();
        // The log and the hook are static, so what an earlier test left in them would show up in
        // this one.
        calculated.clear();
        onCalculate = nullptr;
    }
    ~CoreFixture() override {
        ObjectDB::instance()->clear();
        ZAQInterface::instance()->clearUndoStacks();
        ActionRegistry::instance()->clear();
        // The sink is this fixture, so the reporter has to let go of it before the fixture is
        // destroyed.
        ErrorReporter::instance().setSink(nullptr);
    }
    void reportError(const ErrorMsg& message) override { reported.push_back(message.getMessage()); }

    static void run(const std::string& text, int mode = zaqUpdateNormal) { core->processZAQ(text, mode); }
    // Gives the message of a thrown Error, or "" when nothing was thrown. Errors that only reach
    // the sink are found in reported instead.
    static std::string errorOf(const std::string& text) {
        try {
            run(text);
        } catch (const Error& error) {
            return error.getMessage();
        }
        return "";
    }
    // A missing object reads as "no object", which keeps it apart from a missing parameter, read
    // as "".
    static std::string value(const std::string& path, const std::string& parameter) {
        const ZAQObject* object = core->getObjectByPath(path);
        return object ? object->getValue(parameter) : "no object";
    }
    static std::string wholeState() {
        std::string state;
        // Top objects suffice, because getState writes the children along with their parent.
        for (const ZAQObject* object : ObjectDB::instance()->getChildren(""))
            state += object->getState(ZAQObject::externalParameters);
        return state;
    }
    // The calculations since the last call, "Plane 1 geometry".
    static Names takeCalculated() { return std::exchange(calculated, {}); }

    class Plane : public GenericZAQObject {
      public:
        ZAQObject* clone() const override { return fillClone(new Plane); }
        void calculate(const std::string& event) override {
            // Logged before the check of X, so a failed geometry counts as calculated too. The
            // hook below is not reached in that case.
            calculated.push_back(getName() + " " + event);
            if (event == "geometry" && getValue("X") == "bad")
                throw data::invalid("X is bad.");
            if (onCalculate)
                onCalculate(*this, event);
        }
    };

    static inline ZAQCoreAPI* const core = ZAQCoreAPI::instance();
    static inline Names calculated;
    static inline std::function<void(Plane&, const std::string&)> onCalculate;
    Names reported;

  private:
    static constexpr const char* definitions = R"(
RULES:
  OBJECT: PLANE
    Class = Plane
    Categories = geometry, deletable
    Events = top, geometry, render
    Parameters = X, Colour, Location List, Area, Option
  END
  OBJECT: ITEM
    Parent Event = geometry
    Parameters = Case
  END
  OBJECT: GROUP
    Categories = geometry
    Events = top, geometry
    Parameters = Location List
  END
  OBJECT: DATA READER
    Parameters = Case
  END
  OBJECT: CASE
    Parameters = Case
  END
  PARAMETER: X
    Parameter Type = Real
    Quantity = Length
    Default Value = 0 [m]
  END
  PARAMETER: Colour
    Parameter Type = Real List
    Default Value = 1, 0, 0
    Event = render
  END
  PARAMETER: Location List
    Parameter Type = String List
    Refers To = geometry
  END
  PARAMETER: Area
    Parameter Type = Real
    Internal = Yes
  END
  PARAMETER: Option
    Allowed Values = YZ Plane, XY Plane
    Default Value = YZ Plane
  END
  PARAMETER: Case
  END
END
)";
};

} // namespace yol
