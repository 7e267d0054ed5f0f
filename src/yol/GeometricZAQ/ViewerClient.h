#pragma once

#include "yol/Viewer/ViewerClients.h"

namespace yol {

// Tells the viewer interface what the views show, from the objects of the command language.
class ViewerClient : public ViewportClientIF, public RedrawClientIF {
  public:
    int getNumViewports() const override;
    std::string getFrame(int viewport) const override;
    bool shouldDraw(int viewport, const ViewerObjectInfo& info, const GraphicObject& graphic) const override;
    void redrawAll() override;
    void redraw(const std::set<std::string>& objectPaths) override;
    void finishDrawing() override;
};

} // namespace yol
