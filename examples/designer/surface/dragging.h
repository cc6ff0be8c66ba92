// What the mouse and the arrow keys do with objects and sections that exist. Each is one step to undo.
#pragma once
#include <memory>

#include "client/ReportObject.h"
#include "designer/surface/gesture.h"

// The selected objects follow the mouse, also into other sections. Null: none of them can be moved.
std::unique_ptr<Gesture> moveSelection(Surface&, const vr::client::ReportObject& held, vr::Point from);

// Resizes the selected objects if a handle of one of them lies at the pixel, or else the section whose lower
// edge lies there. Null: there is neither.
std::unique_ptr<Gesture> dragHandle(Surface&, vr::Point pixel);

// Moves the selected objects within their sections, or their right or lower edges: by a step of the grid, or
// else by a pixel.
enum class Nudge { Move, Resize };
void nudgeSelection(Surface&, vr::Point direction, Nudge);  // {-1, 0}: to the left

// Says by the cursor what could be dragged from there.
void showCursorAt(Surface&, vr::Point pixel);
