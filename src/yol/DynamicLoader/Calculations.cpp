/*
 * Keeps the calculations by name and runs them, with a counter for each name that picks the
 * instance for the present depth of nesting.
 */
#include "yol/DynamicLoader/Calculations.h"

#include <map>
#include <memory>
#include <vector>

namespace yol {

namespace {

// A calculation with the copies made for nested runs: instance n serves the run that n others surround.
struct Module {
    std::vector<std::unique_ptr<CalcBase>> instances;
    std::size_t running = 0;
};

std::map<std::string, Module>& modules() {
    static std::map<std::string, Module> all;
    return all;
}

} // namespace

void Calculations::add(const std::string& name, CalcBase* calculation) {
    Module& module = modules()[name];
    module.instances.clear();
    module.instances.emplace_back(calculation);
}

bool Calculations::run(const std::string& name, ZAQObject* object, const std::string& event) {
    const auto found = modules().find(name);
    if (found == modules().end())
        return false;
    Module& module = found->second;
    // All instances are busy: with one instance and one run going on, a nested run gets a clone,
    // which is kept for later runs.
    if (module.running == module.instances.size())
        module.instances.emplace_back(module.instances.front()->clone());

    // Lowers the counter even when the calculation throws.
    struct Run {
        Module& module;
        explicit Run(Module& m) : module(m) { ++module.running; }
        ~Run() { --module.running; }
    };
    // Chosen before Run raises the counter, which would otherwise point one too far.
    CalcBase& instance = *module.instances[module.running];
    const Run run(module);
    instance(object, event);
    return true;
}

} // namespace yol
