#include "designer/tool_pictures.h"

#include <map>
#include <sstream>

#include "designer/tool_pictures.xpm"

using namespace vr;

// The lines of the picture's file: "width height colours 1", then each colour with the character that stands
// for it, then the rows of pixels. The pictures are squares, so the width is also the height of each.
CImageList toolPictures() {
  int side = 0, height = 0, colors = 0;
  std::istringstream(tool_pictures[0]) >> side >> height >> colors;
  std::map<char, uint32_t> pixelOf;
  for (int i = 1; i <= colors; ++i) {
    const std::string row = tool_pictures[i];  // "k c #56606E"
    const size_t number = row.find('#');
    pixelOf[row[0]] =
        number == row.npos ? 0 : 0xFF000000 | uint32_t(std::stoul(row.substr(number + 1), nullptr, 16));
  }
  CImageList list(Size{side, side});
  for (int top = 0; top < height; top += side) {
    Bitmap picture(side, side);
    for (int y = 0; y < side; ++y)
      for (int x = 0; x < side; ++x) picture.row(y)[x] = pixelOf[tool_pictures[1 + colors + top + y][x]];
    list.Add(picture);
  }
  return list;
}
