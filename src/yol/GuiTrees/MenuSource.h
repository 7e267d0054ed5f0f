#pragma once

#include "yol/Utilities/ZAQPath.h"

#include <functional>
#include <QIcon>
#include <vector>

namespace yol {

// Paths of a tree model, in the order in which the user selected them.
using Selection = std::vector<ZAQPath>;

// Something to do with the selected items of a tree.
struct PathContextAction {
    std::function<void(const Selection&)> execute;
    std::function<bool(const Selection&)> applies = {}; // changes nothing; none: always

    bool isApplicable(const Selection& selection) const { return execute && (!applies || applies(selection)); }
};

// A menu or tool bar that is being filled. Entries whose action doesn't apply are grey; separators at the ends or
// beside each other don't show.
class MenuBuilder {
  public:
    virtual ~MenuBuilder() = default;
    virtual void addAction(const QString& text, const QIcon&, const PathContextAction&) = 0;
    // Filled by the same source, under that menu name.
    virtual void addSubMenu(const std::string& menu, const QString& text, const QIcon&) = 0;
    virtual void addSeparator() = 0;
};

// Knows the menus of a tree: "" is the context menu, "Toolbar" the tool bar, other names are its own sub-menus.
class MenuSource {
  public:
    virtual ~MenuSource() = default;
    virtual void buildMenu(MenuBuilder&, const std::string& menu, const Selection&) = 0;
};

} // namespace yol
