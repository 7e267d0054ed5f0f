#pragma once

#include "Corvane/src/app/Areas.h"
#include "Corvane/src/loading/DataReader.h"
#include "Corvane/src/store/DataStorage.h"
#include "io/samples/Cases.h"
#include "testing/TestFolder.h"
#include "yol/Error/ErrorReporter.h"
#include "yol/Error/ProgressReporting.h"
#include "yol/Error/ProgressTracker.h"
#include "yol/Expressions/ExpressionEvaluator.h"
#include "yol/Geometry/Geometry.h"
#include "yol/ZAQCore/ActionRegistry.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ZAQCoreAPI.h"
#include "yol/ZAQCore/ZAQInterface.h"
#include "yol/ZAQCore/ZAQObject.h"

#include <gtest/gtest.h>

#include <atomic>
#include <cstdlib>
#include <filesystem>
#include <functional>
#include <memory>

namespace yol {

// While it lives, the user asks to stop: always, after so many looks, or when a condition holds.
class StoppingUser : ProgressAbortMode {
  public:
    explicit StoppingUser(int looks = 0)
        : StoppingUser([left = std::make_shared<std::atomic<int>>(looks)] { return --*left < 0; }) {}
    explicit StoppingUser(std::function<bool()> isStopping) : isStopping_(std::move(isStopping)) {
        ProgressTracker::setUser(nullptr, this);
    }
    ~StoppingUser() override { ProgressTracker::setUser(nullptr, nullptr); }
    StoppingUser(const StoppingUser&) = delete;
    StoppingUser& operator=(const StoppingUser&) = delete;

  private:
    bool isAbortRequested() override { return isStopping_(); }
    std::function<bool()> isStopping_;
};

// The engine's objects and actions without its program, and a folder of its own for sample files.
//
//     load("duct.res", resultswriter::writeDuct);
//     run("PLANE:Plane 1\n  X = 1 [m]\nEND\n");
//     EXPECT_EQ(value("/PLANE:Plane 1", "Object State"), "available");
class EngineFixture : public FolderTest, public ErrorSinkIF {
  protected:
    EngineFixture() {
        ErrorReporter::instance().setSink(this);
        registerAreas();
        ZAQInterface::instance()->getZAQAPI().loadExtensionData();
    }
    ~EngineFixture() override {
        reader.clearAndReset();
        ObjectDB::instance()->clear();
        ActionRegistry::instance()->clear();
        ErrorReporter::instance().setSink(nullptr);
    }
    void reportError(const ErrorMsg& message) override {
        (message.getErrorType() == errorType::warning ? warnings : errors).push_back(message.getMessage());
    }

    static void run(const std::string& text) { ZAQCoreAPI::instance()->processZAQ(text, zaqUpdateNormal); }

    // Writes a sample file and loads it; options begin with a comma.
    void load(const std::string& name, std::string (*write)(const std::string&, int64_t),
              const std::string& options = "", int64_t cells = 2) {
        write(folder + name, cells);
        run("> load filename=" + folder + name + options + "\n");
    }

    static std::string value(const std::string& path, const std::string& parameter) {
        const ZAQObject* object = ObjectDB::instance()->getObjectByPath(path);
        return object ? object->getValue(parameter) : "no object";
    }
    static double evaluate(const std::string& expression) {
        return ExpressionEvaluator::evalSingleValue(expression, "").getVal();
    }
    static bool exists(const std::string& path) { return ObjectDB::instance()->hasObject(path); }

    // Of the vertices of a domain; an empty list when it has no such variable.
    std::vector<float> scalar(const std::string& name, const std::string& domain) {
        const auto* variable = dynamic_cast<ScalarVariable*>(store.getVariable(name, domain));
        std::vector<float> values;
        if (variable && !variable->isUndef(VarType::Current))
            for (size_t i = 0; i < variable->getFloatValues().size(); ++i)
                values.push_back(variable->getFloatValues()[i]);
        return values;
    }
    float volume(const std::string& domain) {
        const Geometry* mesh = store.getGeometry(domain);
        double sum = 0;
        for (size_t i = 0; mesh && i < mesh->getElementVolumes().size(); ++i)
            sum += mesh->getElementVolumes()[i];
        return static_cast<float>(sum);
    }

    std::vector<std::string> errors, warnings; // as reported to the user
    DataReader reader;
    DataStorage& store = *DataStorage::instance();
};

} // namespace yol
