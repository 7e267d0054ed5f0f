/*
 * Walks the parsed tree from its root down through comparisons and logical operators and collects
 * the source text of the first part on each branch that is neither.
 */
#include "yol/Expressions/ComparedValues.h"

#include "yol/Expressions/Parser.h"

#include <algorithm>

namespace yol::expressions {

static void addValues(const std::vector<Node>& nodes, const Node& node, std::vector<std::string_view>& values) {
    // Relies on Operation listing the comparisons and logical operators in a row, from less to
    // logicalNot.
    const bool isCondition =
        node.kind == Node::calculation && node.operation >= Operation::less && node.operation <= Operation::logicalNot;
    if (!isCondition)
        return values.push_back(node.source);
    for (const int operand : node.operands)
        if (operand >= 0)
            addValues(nodes, nodes[size_t(operand)], values);
}

std::vector<std::string_view> findComparedValues(std::string_view text) {
    const std::vector<Node> nodes = parse(text);
    std::vector<std::string_view> values;
    addValues(nodes, nodes.back(), values);
    std::ranges::sort(values, {}, &std::string_view::data); // "a > b" is computed as "b < a"
    return values;
}

} // namespace yol::expressions
