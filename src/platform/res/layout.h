// How a dialog's controls share its room.
//
//   block   rows, one below the other, and perhaps a column at the right beside them all
//   row     places, side by side; rows that line up have their columns in common
//   place   parts that share it: usually one; of several, the program shows one at a time
//   part    a control, a block, a frame around a block, or an empty space
//
// Lengths are in dialog units (ControlTemplate::units).
#pragma once
#include <cstdint>
#include <optional>
#include <vector>

#include "platform/res/resource.h"

namespace vr {

enum class Across : uint8_t {
  Keep,    // as wide as it needs
  Button,  // as wide as the widest button of its column
  Take,    // as wide as its place
  Grow     // as wide as its place, which takes what the row has left
};
// Which rows of a block line up: those with the same value, which tells what they begin with. Rows that stand
// alone line up with none.
enum class LineUp : uint8_t { Alone, Labels, Choices, Inputs, Buttons, Count };
// What a part is to its neighbours. The distances between them follow from it.
enum class Role : uint8_t { Other, Label, Choice, Button, PictureButton, Frame, Column };
enum class Align : uint8_t { Left, Center, Right };

struct LayoutPart;
struct LayoutRow {
  std::vector<std::vector<LayoutPart>> places;
  Align align = Align::Left;
  bool alone = false;  // asked not to line up
  LineUp lineUp = LineUp::Alone;
  int indent = 0;
  std::optional<int> gap;  // between its places; none: as their roles ask
  int below = 3;           // to the next row
};
struct LayoutPart {
  int control = -1;  // its number in the template; -1: nothing to see
  Role role = Role::Other;
  Size least;     // whatever its text
  Size textRoom;  // around its text
  bool showsText = false;
  bool wraps = false;
  Across across = Across::Keep;
  bool growsDown = false;

  bool isBlock = false;
  Rect margins;
  std::vector<LayoutRow> rows;
  std::vector<LayoutPart> side;  // the column beside all rows: one or none

  struct {  // while it is being laid out
    Size least;
    bool growsAcross = false, growsDown = false;
    Rect units;
  } found;
};
struct LayoutRules {
  LayoutPart dialog;
};

// Calls `take` for the part and for all parts within it, however deep.
template <class Part, class F>
void forEachPartWithin(Part& part, F&& take) {
  take(part);
  for (auto& row : part.rows)
    for (auto& place : row.places)
      for (auto& inner : place) forEachPartWithin(inner, take);
  for (auto& inner : part.side) forEachPartWithin(inner, take);
}

}  // namespace vr
