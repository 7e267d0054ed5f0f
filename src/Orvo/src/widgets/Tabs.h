#pragma once

// The tabs and groups of rows that several editors share.

#include "Orvo/src/widgets/VariableWidgets.h"

// ---- Color

struct ColourTabOptions {
    Choices modes = {"Constant", "Variable"};
    VariableSource plot = {};                // for "Use Plot Variable"
    Reader<Choices> averagings = {};         // round the axis of a turbomachine; none: no such rows
    std::optional<RangeRows> plotRange = {}; // that "Use Plot Variable" takes over too
};
inline const Choices plotColourModes = {"Constant", "Variable", "Use Plot Variable"};
void addColourTab(const FormBuilder& form, const ColourTabOptions& options = {});
void addColourScaleAndMap(const Rows& rows, const Condition& isScaleFree = always());

// ---- Render

enum class FaceRender { surface, volume, contour, vectors, pointCloud, symbols };
// `symbol` is the parameter that chooses a symbol, for some of them have no faces.
void addFaceRender(const Rows& rows, FaceRender kind, const QString& symbol = {});
void addRenderTab(const FormBuilder& form, FaceRender kind, const QString& symbol = {});
void addLineRenderTab(const FormBuilder& form);

// ---- View

void addViewTab(const FormBuilder& form);
void addViewTranslation(const Rows& rows);                                         // all that a case has of it
void addSurfaceTabs(const FormBuilder& form, const ColourTabOptions& colour = {}); // Color, Render and View

// ---- Geometry

Row addPoint(const Rows& rows, const QString& name, const QString& label = {}); // with sliders over the meshes
void addPlaneDefinition(const Rows& rows);
void addRotationAxis(const Rows& rows, const QString& label = "Method",
                     const Choices& methods = {"Principal Axis", "Rotation Axis"});
void addInstanceAxis(const Rows& rows, bool isOfDomain); // a domain may take it from its file
void addReflection(const Rows& rows);
void addInstancing(const Rows& rows, bool isOfDomain);
void addDataInstancing(const Rows& rows);
void addReduction(const Rows& rows); // "Reduction or Max Number", with its two numbers

// ---- Texts

void addNumberStyle(const Rows& rows); // of the numbers on contours and tracks
void addTextItems(const Rows& rows);
QString textItemPath(int number); // from 1
