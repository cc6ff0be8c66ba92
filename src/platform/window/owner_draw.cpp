/*
 * Lets the program draw into a bitmap, which then goes to the painter in one piece. drawWhole
 * passes a control's full area to drawItem, which sends WM_DRAWITEM to the parent while
 * drawThrough holds the canvas ready.
 */
#include "platform/window/owner_draw.h"

#include <QPainter>
#include <QWidget>

#include "platform/draw/dc.h"
#include "platform/window/internal.h"
#include "platform/window/pixel_grid.h"

namespace vr {

void drawThrough(Peer& p, QPainter& to, const QRect& box, const std::function<void(CDC&)>& draw) {
  if (box.isEmpty()) return;
  const PixelGrid grid = PixelGrid::of(to, box);
  const auto pixels = grid.makeBitmap();
  // What the program leaves out shows the control's ground.
  const QColor ground = p.widget->palette().color(p.client->backgroundRole());
  for (int y = 0; y < pixels->height(); ++y) std::fill_n(pixels->row(y), pixels->width(), ground.rgba());
  CDC dc(grid.target(pixels));
  // For a box at (10, 20), the program's point (10, 20) lands on the bitmap's (0, 0).
  dc.SetViewportOrg({-box.x(), -box.y()});
  draw(dc);
  PixelGrid::show(to, grid.corner, *pixels, {0, 0, pixels->width(), pixels->height()});
}
void drawItem(Peer& p, QPainter& to, const QRect& box, DRAWITEMSTRUCT item) {
  drawThrough(p, to, box, [&](CDC& dc) {
    // The item and its dc live only during this send, so the parent has to draw before it returns.
    item.control = p.id;
    item.window = p.handle;
    item.dc = &dc;
    item.box = rectOf(box);
    p.sendParent({WM_DRAWITEM, p.id, intptr_t(&item)});
  });
}

void drawWhole(Peer& p, uint32_t type, uint32_t state) {
  QPainter to(p.client);
  drawItem(p, to, p.client->rect(), {.type = type, .action = ODA_DRAWENTIRE, .state = state});
}

}  // namespace vr
