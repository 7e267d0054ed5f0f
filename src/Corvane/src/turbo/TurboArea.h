#pragma once

#include <memory>

namespace yol {

class CalcBase;
class CaseObserver;

// Turbomachinery: the coordinates of a machine (CTransform.h), the variables made of them (TurboVariables.h), turbo
// surfaces and lines with their averages round the axis (TurboGeometricZAQObject.h), unrolled views (TurboViews.h) and
// the action that switches all this on (TurboExecutor.h).
void registerTurbo();
std::unique_ptr<CaseObserver> makeTurboObserver();

} // namespace yol

extern "C" yol::CalcBase* getInstance_TurboSurfaceCalcFunc();
