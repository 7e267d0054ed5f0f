#pragma once

#include "Corvane/src/compare/DifferenceObjects.h"
#include "Corvane/src/compare/DifferenceVariableObjects.h"
#include "Corvane/src/compare/DifferenceVariables.h"
#include "yol/Utilities/Observer.h"
#include "yol/ZAQCore/ZAQObjectClass.h"

namespace yol {

// CASE COMPARISON, which stands in the DATA READER while there is something to compare. With "Mode Is Active" the
// window shows both cases and their difference: variables get differences, and what shows them gets counterparts.
//
//     DATA READER:
//       CASE COMPARISON:
//         Case Name 1 = Case before
//         Case Name 2 = Case after
//         Mode Is Active = On
//       END
//     END
class ComparisonZAQObject : public ZAQObjectClass<ComparisonZAQObject> {
  public:
    ComparisonZAQObject();
    ~ComparisonZAQObject() override;
    void calculate(const std::string& event) override;

    DifferenceVariableObjects& getVariableObjects() { return variableObjects_; }
    DifferenceVariables& getVariables() { return variables_; }

    // Between these two a case is only half there, and nothing follows it.
    void newLoadStarted() { isLoading_ = true; }
    void newLoadComplete();
    void valuesChanged(); // of a compared case

  private:
    struct Settings {
        std::string firstCase, secondCase, sameMeshMode;
        bool isAbsolute = false;
        bool operator==(const Settings&) const = default;
    };
    // Hears of every update while the mode is on.
    struct ComparisonObserver : Observer {
        explicit ComparisonObserver(ComparisonZAQObject& owner) : comparison(owner) {}
        void update(NotifyType) override;
        ComparisonZAQObject& comparison;
    };

    bool completeCases();
    void activate();
    void arrangeViews();
    void deactivate();
    void giveBackViews(const std::string& firstCase, const std::string& secondCase);
    void follow();
    void tellOtherTimes(); // once for each pair of cases

    std::optional<Settings> active_; // as the last calculation found them
    DifferenceVariableObjects variableObjects_;
    DifferenceVariables variables_;
    DifferenceObjects objects_;
    ComparisonObserver observer_{*this};
    bool isLoading_ = false, areTimesTold_ = false;
};

ComparisonZAQObject* getComparisonObject(); // null when there is none
// The name of a variable's difference, which is made if need be; "" when there can be none, or the mode is off.
std::string createDifferenceVariableObject(const std::string& variable);
void activateCaseComparison(const std::string& firstCase, const std::string& secondCase);
// After cases have come or gone. The mode ends when a compared one is missing; the object is there while two cases are
// loaded, or one with several timesteps.
void followCases();
void endCaseComparison();

} // namespace yol
