#pragma once

#include <functional>
#include <string>

namespace yol {

// How an area above the loading hears of what happens to cases. app/Areas.cpp lists the observers in their order.
//
//     a load:     remember, aboutToGo of each case that it replaces, resultsRead, loaded
//     a timestep: timestepChanged
//     a timestep that is added or removed: timestepsListed
//     an unload:  remember, aboutToGo, gone
//
// An exception from resultsRead, loaded or timestepChanged undoes the load.
class CaseObserver {
  public:
    virtual ~CaseObserver() = default;

    // Cases begin to change. What this gives runs when they have come back, after loadUndone.
    virtual std::function<void()> remember() {
        return [] {};
    }
    // Its domains, regions and variables stand; the objects on them are not yet up to date.
    virtual void resultsRead(const std::string& /*caseName*/) {}
    // Objects and views are up to date, unless this case is one of several that are loaded together.
    virtual void loaded(const std::string& /*caseName*/, bool /*isNew*/) {}
    // Meshes are those of the new timestep; the objects on them are not yet up to date.
    virtual void timestepChanged(const std::string& /*caseName*/) {}
    virtual void timestepsListed() {} // there are others to choose from
    // A load has failed or was stopped, and the cases from before are back, each by a load of its own.
    virtual void loadUndone() {}
    // A state has been read on top of the results, perhaps of others than those that are loaded.
    virtual void stateRead() {}

    // Its objects and meshes are still there. isReplaced: by a load, whose file the data interface serves already.
    virtual void aboutToGo(const std::string& /*caseName*/, bool /*isReplaced*/) {}
    virtual void gone(const std::string& /*caseName*/) {} // it was unloaded, and the remaining cases are in order
    virtual void allGone() {}                             // all cases were closed, and all objects with them
};

} // namespace yol
