/*
 * Translates between the ids of commands and tokens and the names that stand for them. Each table
 * is indexed by the enum's value, so a name is a plain lookup and an id is the position at which a
 * linear search finds the name. The end of a table coincides with the enum's unknown, which makes
 * a failed search yield unknown without a special case.
 */
#include "ogl/proto/ViewerNames.h"

#include <algorithm>
#include <array>

namespace {

// The order has to follow the enum, and the spelling is what findCommand compares: SET_PARAMETRS
// is found, SET_PARAMETERS is not.
constexpr std::array<std::string_view, 15> commandNames = {
    "CENTER_VIEW",          "DELETE_GRAPHIC",  "DONT_UPDATE",   "DUMP_STATE",  "GET_CAMERA",
    "GET_PROJECTED_AREA",   "GET_VIEWER_SIZE", "LOAD_GRAPHIC",  "NEW_GRAPHIC", "READ_VIEWS",
    "RESPOND_AFTER_UPDATE", "SELECT_GRAPHIC",  "SET_PARAMETRS", "SHUTDOWN",    "UPDATE_DONE"};
// Catches a name too many or too few, but not two that are swapped.
static_assert(commandNames.size() == static_cast<std::size_t>(ViewerCommand::unknown));

// Not quite alphabetical: VIEWER_EYE_POINT, at 88, precedes VIEWER_DOUBLE_BUFFERING, and
// VIEWER_SIZE comes last. Sorting the table would shift ids, and a binary search would miss names.
constexpr std::array<std::string_view, 117> tokenNames = {
    "CAMERA",
    "CAMERA2",
    "COLOR_MAP",
    "DONE",
    "EXTRUDE",
    "FACES",
    "FACE_COLOR",
    "FACE_COLORS",
    "FACE_NORMALS",
    "FACE_SETS",
    "FACE_TRANSPARENCY",
    "IMAGE",
    "LABEL",
    "LEGEND",
    "LINES",
    "LINE_COLOR",
    "LINE_COLORS",
    "LINE_TRANSPARENCY",
    "OBJECT",
    "OBJECT_ANGLE",
    "OBJECT_AXIS",
    "OBJECT_CLIP_PLANE",
    "OBJECT_CREASE_ANGLE",
    "OBJECT_CULLING_MODE",
    "OBJECT_DRAW_MODE",
    "OBJECT_FACES",
    "OBJECT_FACE_COLOR",
    "OBJECT_FACE_SMOOTH",
    "OBJECT_FACE_TRANSPARENCY",
    "OBJECT_INSTANCES",
    "OBJECT_INSTANCE_ANGLE",
    "OBJECT_INSTANCE_AXIS",
    "OBJECT_INSTANCE_TRANSLATION",
    "OBJECT_LIGHTING",
    "OBJECT_LIGHTING_SPECULAR",
    "OBJECT_LINES",
    "OBJECT_LINE_COLOR",
    "OBJECT_LINE_SMOOTH",
    "OBJECT_LINE_TRANSPARENCY",
    "OBJECT_LINE_WIDTH",
    "OBJECT_MIRROR_PLANE",
    "OBJECT_OVERLAY",
    "OBJECT_PICKABLE",
    "OBJECT_POLYGON_MODE",
    "OBJECT_POLYGON_OFFSET",
    "OBJECT_PULSE_FRONT_INTERVAL_TIME",
    "OBJECT_PULSE_FRONT_TIME",
    "OBJECT_PULSE_LENGTH_TIME",
    "OBJECT_SCALE",
    "OBJECT_SCALE_CENTER",
    "OBJECT_STREAKLINES",
    "OBJECT_STREAKLINE_DIMENSION",
    "OBJECT_SYMBOLS",
    "OBJECT_SYMBOLS_SCALE",
    "OBJECT_TEXTURE",
    "OBJECT_TRANSLATION",
    "OBJECT_VERTEX_SIZE",
    "OBJECT_VERTEX_TRANSPARENCY",
    "OBJECT_VISIBILITY",
    "OBJECT_VISIBILITY_MIRROR_BASE",
    "OBJECT_VISIBILITY_TRANSFORM_BASE",
    "OBJECT_VOLUME",
    "PRINT_ANTIALIAS",
    "PRINT_FILE",
    "PRINT_PS_PAPER_SIZE",
    "PRINT_QUALITY_FACTOR",
    "PRINT_RASTER_SIZE",
    "PRINT_REVERSEVIDEO",
    "PRINT_SCALE_FACTOR",
    "PRINT_SCREEN",
    "PRINT_TOLERANCE",
    "PRINT_TYPE",
    "STREAK_LINES",
    "SYMBOL",
    "TEXTS",
    "TEXTURE",
    "TRANSPARENCY_MAP",
    "VERTEX_COLOR",
    "VERTEX_COLORS",
    "VERTEX_DIMENSIONS",
    "VERTEX_DIRECTIONS",
    "VERTEX_NORMALS",
    "VERTEX_ORIENTATIONS",
    "VERTEX_TIMES",
    "VERTEX_TRANSPARENCIES",
    "VERTEX_TRANSPARENCY",
    "VERTICES",
    "VIEWER_BACKGROUND_COLOR",
    "VIEWER_EYE_POINT",
    "VIEWER_DOUBLE_BUFFERING",
    "VIEWER_LAYOUT",
    "VIEWER_LIMIT_ZOOM",
    "VIEWER_LOD_ERROR",
    "VIEWER_LOGO",
    "VIEWER_MAXIMIZEVIEWPORT",
    "VIEWER_PORT",
    "VIEWER_PORT_ORDER",
    "VIEWER_PORT_SYNC",
    "VIEWER_PRINT",
    "VIEWER_SPARSE_MODE",
    "VIEWER_XSPLIT",
    "VIEWER_YSPLIT",
    "VIEWPORT_ADD_OBJECT",
    "VIEWPORT_AUTOFIT",
    "VIEWPORT_AXIS",
    "VIEWPORT_AXIS_TYPE",
    "VIEWPORT_BORDER",
    "VIEWPORT_CAMERA",
    "VIEWPORT_CLIP_PLANE",
    "VIEWPORT_LIGHT",
    "VIEWPORT_ORTHO",
    "VIEWPORT_REMOVE_OBJECT",
    "VIEWPORT_ROTATION",
    "VIEWPORT_RULER",
    "VIEWPORT_RULER_UNITS",
    "VIEWPORT_SHADOW",
    "VIEWER_SIZE",
};
static_assert(tokenNames.size() == static_cast<std::size_t>(ViewerToken::unknown));

template <class Id, std::size_t n>
std::string_view nameOf(const std::array<std::string_view, n>& names, Id id) {
    const auto index = static_cast<std::size_t>(id); // failed becomes a large number
    // unknown equals n, so it gets the empty name just as failed does.
    return index < n ? names[index] : std::string_view();
}

template <class Id, std::size_t n>
Id idOf(const std::array<std::string_view, n>& names, std::string_view name) {
    // For an absent name find returns the end, and the difference is the table's size: 15 for a
    // command, 117 for a token, in both cases unknown.
    return static_cast<Id>(std::find(names.begin(), names.end(), name) - names.begin());
}

} // namespace

// The view refers to a string literal and stays valid as long as the program runs.
std::string_view CommandName(ViewerCommand command) {
    return nameOf(commandNames, command);
}

std::string_view TokenName(ViewerToken token) {
    return nameOf(tokenNames, token);
}

// The whole name must match, case included; a terminating zero byte counted into the view would
// make it fail.
ViewerCommand findCommand(std::string_view name) {
    return idOf<ViewerCommand>(commandNames, name);
}

ViewerToken findToken(std::string_view name) {
    return idOf<ViewerToken>(tokenNames, name);
}
