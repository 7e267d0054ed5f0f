#pragma once

// The editors that are a form and nothing else, and what several of them share.

#include "yol/GuiWidgets/FormBuilder.h"

// LocationEditors.cpp
void planeForm(const FormBuilder& form);
void lineForm(const FormBuilder& form);
void pointForm(const FormBuilder& form);
void volumeForm(const FormBuilder& form);
void isosurfaceForm(const FormBuilder& form);
void vortexCoreForm(const FormBuilder& form);
void surfaceOfRevolutionForm(const FormBuilder& form);
void surfaceGroupForm(const FormBuilder& form);
void lineSurfaceForm(const FormBuilder& form); // user surfaces and polylines

// PlotEditors.cpp
void contourForm(const FormBuilder& form);
void vectorForm(const FormBuilder& form);
void pointCloudForm(const FormBuilder& form);
void particleCloudForm(const FormBuilder& form);
void volumeRenderingForm(const FormBuilder& form);
void wireframeForm(const FormBuilder& form);

// The choice of a way to place points on the "Location List". Where that has points but no faces, only `atVertices` and
// those that are `alwaysOffered` will do.
Row addSamplingMethod(const Rows& rows, const QString& name, const QString& label, const Choices& methods,
                      const QString& atVertices = "Vertex", const Choices& alwaysOffered = {});
// The numbers for a method, which is named as "Locator Sampling Method" names them.
void addSamplingNumbers(const Rows& rows, const Reader<QString>& method, bool withRandom);
// Streamlines and tracks: the symbols on them, and whether they are lines, tubes or ribbons.
Choices pathSymbols();
void addPathShape(const Rows& rows, const QString& mode, const QString& label, const QString& lineWidth,
                  const QString& size);

// TurboEditors.cpp
void turboSurfaceForm(const FormBuilder& form);
void turboLineForm(const FormBuilder& form);

// SceneEditors.cpp
void legendForm(const FormBuilder& form);
void clipPlaneForm(const FormBuilder& form);
void coordFrameForm(const FormBuilder& form);
void instanceForm(const FormBuilder& form);
void caseForm(const FormBuilder& form);
void genericForm(const FormBuilder& form);
