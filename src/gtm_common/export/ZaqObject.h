#pragma once

#include "gtm_common/support/Text.h"
#include "zaqparser/ZaqHandle.h"

namespace gtm {

// An object of a parsed text of the command language. One that isn't there has no children and no parameters.
class ZaqObject {
  public:
    explicit ZaqObject(const zaqapilt::zaqNode* node) : node_(node) {}
    explicit operator bool() const { return node_ != nullptr; }

    const std::string& name() const { return node_->name; }

    std::string path() const {
        return node_ && node_->parent ? ZaqObject(node_->parent).path() + "/" + node_->segment() : "";
    }

    // In the order of the text.
    std::vector<ZaqObject> children(std::string_view type) const {
        std::vector<ZaqObject> found;
        if (node_)
            for (const zaqapilt::zaqNode& node : node_->children)
                if (node.kind != zaqapilt::Kind::parameter && node.type == type)
                    found.emplace_back(&node);
        return found;
    }

    ZaqObject child(std::string_view type) const {
        const std::vector<ZaqObject> found = children(type);
        return found.empty() ? ZaqObject(nullptr) : found.front();
    }

    std::optional<std::string> value(std::string_view parameter) const {
        if (node_)
            for (const zaqapilt::zaqNode& node : node_->children)
                if (node.kind == zaqapilt::Kind::parameter && node.name == parameter)
                    return node.value;
        return {};
    }

  private:
    const zaqapilt::zaqNode* node_;
};

} // namespace gtm
