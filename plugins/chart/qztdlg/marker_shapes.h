// The shapes of markers that the dialog offers.
#pragma once
#include "charts/interface/chart_attributes_api.h"
#include "platform/window/data_exchange.h"
#include "text_ids.h"

namespace vr::chartDialogs {

// Each row pairs a text with the marker code that is stored in the graph. The texts are numbered
// on from markerShapes, so rows and texts must keep the same order.
inline constexpr ChoiceOf<int16_t> kMarkerShapes[] = {{textId::markerShapes, kSquareMarker},
                                                      {textId::markerShapes + 1, kCircleMarker},
                                                      {textId::markerShapes + 2, kDiamondMarker},
                                                      {textId::markerShapes + 3, kTriangleMarker}};

}  // namespace vr::chartDialogs
