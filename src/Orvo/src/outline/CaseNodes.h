#pragma once

#include "yol/GuiProxy/FromAnswers.h"
#include "yol/Utilities/ZAQPath.h"

#include <QHash>

namespace yol {

// The outline's folder "Cases" and all below it: what results bring, which may be tens of thousands of objects.
class CaseNodes {
  public:
    struct Node {
        ZAQPath path;
        QString object;                         // for which it stands; empty for a folder
        std::size_t parent;                     // of the first one itself
        std::vector<std::size_t> children = {}; // in the order of the outline
    };

    static FromAnswers<CaseNodes> followEngine();

    // Null for what isn't here. Of the nodes of a boundary, one under each of its domains, the last one is found.
    const Node* find(const QString& path) const { return get(byPath_, path); }
    const Node* findObject(const QString& object) const { return get(byObject_, object); }
    const Node& operator[](std::size_t number) const { return nodes_[number]; }

  private:
    using Numbers = QHash<QString, std::size_t>;

    explicit CaseNodes(const std::vector<EngineInterface::Records>&);
    void add(const QString& parent, const QString& component, const QString& object = {});
    const Node* get(const Numbers& numbers, const QString& text) const {
        const auto number = numbers.constFind(text);
        return number == numbers.cend() ? nullptr : &nodes_[*number];
    }

    std::vector<Node> nodes_;
    Numbers byPath_, byObject_;
};

} // namespace yol
