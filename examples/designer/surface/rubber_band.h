#pragma once
#include <memory>

#include "designer/surface/gesture.h"

// Selects what the mouse draws a rectangle around; a click selects nothing. `adds`: what is selected stays
// so.
std::unique_ptr<Gesture> selectByRubberBand(Surface&, vr::Point from, bool adds);
