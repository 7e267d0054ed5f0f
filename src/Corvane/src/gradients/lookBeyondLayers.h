#pragma once

namespace yol {

struct GradientTask;

// In a block that is a single layer of cells nothing tells what changes across it. Where its faces match those of the
// next block, the cells of both make the slopes in their joint. Where they don't, this gives the nodes of such a layer
// what lies beyond them.
void lookBeyondLayers(GradientTask& task);

} // namespace yol
