#pragma once

namespace yol {

// Views and what they show: visibility, transforms, texts, colour maps, cameras, pictures.
void registerViews();

} // namespace yol
