/*
 * Holds a fixed table from object types to their TypePlace, a flag and a list of names, and looks
 * types up in it. Most of the names are themselves types, such as VIEW for CAMERA; a few are
 * lower-case words such as geometry.
 */
#include "yol/ZAQAPI/TypePlaces.h"

namespace yol {

// Null means that the type is not in the table, which differs from an entry with an empty list:
// CHART has such an entry, PLANE has none. The caller does not own the result.
const TypePlace* findTypePlace(const std::string& type) {
    // Built on the first call and constant from then on, so the pointers handed out stay valid
    // until the program ends. Each type may stand here once, as the map keeps one entry per key.
    static const std::map<std::string, TypePlace> places = {
        {"ANIMATION", {false, {}}},
        {"CALCULATOR", {false, {}}},
        {"CAMERA", {false, {"VIEW"}}},
        {"CASE", {true, {"DATA READER"}}},
        {"CASE COMPARISON", {false, {"DATA READER"}}},
        {"CHART", {true, {}}},
        {"CHART LINE", {true, {"CHART SERIES"}}},
        {"CHART SERIES", {true, {"CHART"}}},
        {"COMMAND FILE", {false, {}}},
        {"COMMENT", {true, {}}},
        {"DATA READER", {false, {}}},
        {"DEFORMATION INFO", {false, {}}},
        {"EXPORT", {false, {}}},
        {"EXPRESSION EVALUATOR", {false, {}}},
        {"EXPRESSION PREVIEW", {false, {}}},
        {"EXPRESSIONS", {false, {"WYL"}}},
        {"FILE INFORMATION OPTIONS", {false, {"REPORT"}}},
        {"FILE PROCESSING", {false, {}}},
        {"HARDCOPY", {false, {}}},
        {"INPUT FIELD", {true, {"PARAMETERIZATION"}}},
        {"ISO CLIP LIMITER", {true, {"ISO CLIP"}}},
        {"KEYFRAME", {true, {}}},
        {"LIBRARY", {false, {}}},
        {"MASS FLOW CALC OPTION ON PHYSICAL SURFACES", {false, {}}},
        {"MESH CALCULATOR", {false, {}}},
        {"MESH STATISTICS OPTIONS", {false, {"REPORT"}}},
        {"OBJECT REPORT OPTIONS", {false, {"CHART", "reportable", "INTERNAL TABLE", "INTERNAL COMMENT"}}},
        {"OBJECT VIEW TRANSFORM", {false, {"PLANE", "geometry", "viewer-viewable", "CASE"}}},
        {"OUTPUT SETTINGS", {false, {"PUBLISH", "PREVIEW"}}},
        {"PARAMETERIZATION", {false, {}}},
        {"PHYSICS SUMMARY OPTIONS", {false, {"REPORT"}}},
        {"PREVIEW", {false, {"REPORT"}}},
        {"PUBLISH", {false, {"REPORT"}}},
        {"REPORT", {false, {}}},
        {"REPORT PROPERTIES", {false, {"REPORT"}}},
        {"RESPONSE FIELD", {true, {"PARAMETERIZATION"}}},
        {"SOLUTION SUMMARY OPTIONS", {false, {"REPORT"}}},
        {"STATE", {false, {}}},
        {"SYMBOL CONTROL", {false, {}}},
        {"TABLE", {true, {}}},
        {"TABLE CELLS", {false, {"TABLE", "INTERNAL TABLE"}}},
        {"TBR OPTIONS", {false, {"CASE"}}},
        {"TEXT ITEM", {true, {"TEXT", "INTERNAL TEXT"}}},
        {"TITLE PAGE", {false, {}}},
        {"UNIT SYSTEM", {false, {}}},
        {"VIEW", {true, {}}},
        {"VIEWPORT MANAGER", {false, {}}},
        {"WYL", {false, {"LIBRARY"}}},
    };
    // The spelling must match exactly, including case and spaces.
    const auto found = places.find(type);
    return found == places.end() ? nullptr : &found->second;
}

} // namespace yol
