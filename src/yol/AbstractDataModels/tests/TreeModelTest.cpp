/*
 * Checks that a TreeModelAdaptorBase can present the objects of one model under other paths.
 * Engine is the model behind it, a map from object path to parameters. Outline only translates
 * paths, and its base class uses the two translations to put questions about "/Plots/..." to
 * Engine and to hand back the answers. The test asks Outline for children, for a parameter and for
 * its value as a list.
 */
#include "yol/AbstractDataModels/TreeModelAdaptorBase.h"

#include <gtest/gtest.h>

using namespace yol;

namespace {

// The engine's objects with their parameters.
struct Engine : TreeAndLeafReadModel {
    std::map<std::string, std::map<std::string, std::string>> objects{
        {"/PLANE:Plane 1", {{"Colour", "1, 0, 0"}}}, {"/PLANE:Plane 2", {}}, {"/LINE:Line 1", {}}};

    bool hasObject(const ZAQPath& path) const override { return objects.contains(path.getFullPath()); }
    void getChildObjectPaths(const ZAQPath& path, Paths& out) override {
        for (const auto& [object, parameters] : objects)
            if (ZAQPath(object).getParentObject() == path)
                out.emplace_back(object);
    }
    bool hasParameter(const ZAQPath& path, const std::string& name) override {
        // hasObject is asked first, because operator[] would add an empty object for an unknown
        // path.
        return hasObject(path) && objects[path.getFullPath()].contains(name);
    }
    std::string getParameterValue(const ZAQPath& path, const std::string& name) override {
        return objects[path.getFullPath()][name];
    }
    void getParameterNames(const ZAQPath& path, Names& out) override {
        for (const auto& [name, value] : objects[path.getFullPath()])
            out.push_back(name);
    }
};

// Shows the engine's objects below a folder "Plots".
struct Outline : TreeModelAdaptorBase {
    using TreeModelAdaptorBase::TreeModelAdaptorBase;
    ZAQPath intToExtObjectPath(const ZAQPath& path) const override {
        return path.getFullPath().substr(std::min<size_t>(6, path.getFullPath().size()));
    }
    ZAQPath extToIntObjectPath(const ZAQPath& path) const override { return "/Plots" + path.getFullPath(); }
};

} // namespace

TEST(TreeModelAdaptor, ShowsAnotherModelUnderItsOwnPaths) {
    const refcnt_ptr<TreeAndLeafReadModel> engine = new Engine;
    Outline outline(engine);
    TreeAndLeafReadModel::Paths children;
    outline.getChildObjectPaths("/Plots", children);
    // The order is that of Engine's std::map, so LINE comes before PLANE.
    EXPECT_EQ(children,
              (TreeAndLeafReadModel::Paths{"/Plots/LINE:Line 1", "/Plots/PLANE:Plane 1", "/Plots/PLANE:Plane 2"}));
    EXPECT_TRUE(outline.hasParameter("/Plots/PLANE:Plane 1/Colour"));
    std::vector<std::string> colour;
    outline.getParamValueAsList("/Plots/PLANE:Plane 1/Colour", colour);
    EXPECT_EQ(colour, (std::vector<std::string>{"1", "0", "0"}));
}
