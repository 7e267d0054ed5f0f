/*
 * Turns an object and its children into nested blocks of indented lines, appended to the caller's
 * text. The public call collects the subtree in a buffer of its own, starting at the depth of the
 * parents. The recursion beneath it decides what gets in, and every line goes through one helper
 * that indents by two blanks per level.
 */
#include "yol/ZAQCore/StateWriter.h"

#include "yol/Utilities/ZAQPath.h"
#include "yol/ZAQCore/ZAQStateFilterBase.h"
#include "yol/ZAQParseUtilities/ZAQLineReader.h"

namespace yol {

void StateWriter::write(const ZAQObject& object, std::string& text) const {
    std::string open, close, body;
    const ZAQPath parent(object.getParentPath());
    parent.makeZAQPathAndEnd(open, close, 0);
    writeObject(object, parent.depth(), body);
    // An object that the filter refuses leaves the body empty, and then its parents' lines are
    // left out too.
    if (!body.empty())
        text.append(open).append(body).append(close);
}

void StateWriter::writeObject(const ZAQObject& object, int depth, std::string& text) const {
    if (filter && filter->filterObject(object))
        return;
    const bool isSingleton = object.getName() == object.getType();
    writeLine(depth, object.getType() + ":" + (isSingleton ? "" : object.getName()), text);
    object.visitParameters([&](const ParameterFacets& facets, const std::string& value) {
        const int kind = facets.internal == ParameterFacets::Internal::yes ? ZAQObject::internalParameters
                                                                           : ZAQObject::externalParameters;
        // The filter has the last word, even over names in computedToo.
        const bool isAskedFor = (contents & kind) || computedToo.contains(facets.name);
        if (isAskedFor && !(filter && filter->filterParameter(object, facets.name)))
            writeLine(depth + 1, facets.name + " = " + (changeValue ? changeValue(object, facets, value) : value),
                      text);
    });
    for (const ZAQObject* child : object.getChildObjects())
        writeObject(*child, depth + 1, text);
    writeLine(depth, "END", text);
}

void StateWriter::writeLine(int depth, const std::string& content, std::string& text) const {
    appendZAQLine(text, 2 * static_cast<std::size_t>(depth), content, wrap);
}

} // namespace yol
