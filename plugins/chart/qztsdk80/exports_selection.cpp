// Entries for the selection: elements, each with handles at the corners of its shape.
#include <algorithm>
#include <cmath>
#include <list>

#include "plugins/chart/qztsdk80/exports.h"
#include "plugins/chart/qztsdk80/shapes.h"

namespace vr {

// The items stay in a std::list, so a pointer given to the caller stays good while others are
// added. It ends with Select_ClearList or Select_FreeList.
struct ChartSelected {
  ChartElement element;
  std::vector<Point> handles;  // virtual units
};

struct ChartSelection {
  std::list<ChartSelected> items;
  // Index of the item that Select_GetNextItem answers next, one behind the last one given.
  size_t walked = 0;  // by Select_GetFirstItem and Select_GetNextItem
};

namespace {

// Answers no handles if the graph has no layout yet or the layout has no shape for the element.
// Holding the shared pointer keeps the layout alive while its shapes are read.
std::vector<Point> handlesOf(const ChartGraph& graph, const ChartElement& element) {
  const auto layout = graph.layout;
  const chartEngine::Shape* shape = layout ? layout->find(element) : nullptr;
  if (!shape) return {};
  std::vector<Point> handles;
  auto add = [&](double x, double y) {
    // Scales to the virtual extent: a corner at half the layout's width gets x = kVirtualExtent /
    // 2, whatever size was drawn.
    handles.push_back({int32_t(std::lround(x / layout->width * kVirtualExtent)),
                       int32_t(std::lround(y / layout->height * kVirtualExtent))});
  };
  if (shape->text) {
    for (const PointF& corner : shape->text->corners()) add(corner.x, corner.y);
  } else {
    RectF box = shape->path.bounds();  // around all sides of a body
    for (const chartEngine::Shape& side : layout->shapes)
      if (side.element == element && !side.path.empty()) box = chartEngine::around(box, side.path.bounds());
    for (double x : {box.left, box.right})
      for (double y : {box.top, box.bottom}) add(x, y);
  }
  return handles;
}

// Select_GetNextItem goes on behind this item.
ChartSelected* itemAt(ChartSelection* list, size_t index, ChartElement* element) {
  // At the end `walked` stays as it is, so asking again answers null again.
  if (!list || index >= list->items.size()) return nullptr;
  list->walked = index + 1;
  ChartSelected& item = *std::next(list->items.begin(), ptrdiff_t(index));
  *element = item.element;
  return &item;
}

}  // namespace

ChartSelection* Select_AllocList() {
  return answer<ChartSelection*>(nullptr, [] { return new ChartSelection; });
}
int16_t Select_FreeList(ChartSelection* list) {
  delete list;
  return 1;
}
// The copy takes over `walked` too, so a walk goes on in it from the same place.
ChartSelection* Select_DuplicateList(ChartSelection* list) {
  return answer<ChartSelection*>(nullptr, [&] { return list ? new ChartSelection(*list) : nullptr; });
}
int16_t Select_ClearList(ChartSelection* list) {
  if (!list) return 0;
  list->items.clear();
  return 1;
}
// An element is kept once: adding it again answers the item already there, with its handles as
// they were.
ChartSelected* Select_AddItem(ChartSelection* list, ChartGraph* graph, const ChartElement* element) {
  if (!list || !graph || !element) return nullptr;
  return answer<ChartSelected*>(nullptr, [&] {
    for (ChartSelected& item : list->items)
      if (item.element == *element) return &item;
    list->items.push_back({*element, handlesOf(*graph, *element)});
    return &list->items.back();
  });
}
ChartSelected* Select_GetFirstItem(ChartSelection* list, ChartElement* element) {
  return itemAt(list, 0, element);
}
ChartSelected* Select_GetNextItem(ChartSelection* list, ChartElement* element) {
  return list ? itemAt(list, list->walked, element) : nullptr;
}
// Takes the handles from the graph's present layout. Items whose element has no shape there stay
// selected, but without handles.
int16_t Select_RebuildList(ChartSelection* list, ChartGraph* graph) {
  if (!list || !graph) return 0;
  return answer<int16_t>(0, [&] {
    for (ChartSelected& item : list->items) item.handles = handlesOf(*graph, item.element);
    return int16_t(1);
  });
}
int16_t Select_CalcHandlesList(ChartDrawing* drawing,
                               ChartSelection* list) {  // Virtual handles suit any drawing.
  return drawing && list;
}
// The first item in list order with a handle near the point wins, and `element` is written only
// then. With the target's left at 10 and a width of 400, a handle in the middle lies at x = 210
// and is hit from 206 to 214.
int16_t Select_HandleHitTest(ChartDrawing* drawing, ChartSelection* list, const Point* point,
                             ChartElement* element, int32_t) {
  constexpr int32_t kReach = 4;  // device units
  Rect to;
  if (!list || DEGetDestRect(drawing, &to) || to.empty()) return 0;
  for (const ChartSelected& item : list->items) {
    const bool isHit = std::any_of(item.handles.begin(), item.handles.end(), [&](const Point& handle) {
      const Point at{to.left + MulDiv(handle.x, to.width(), kVirtualExtent),
                     to.top + MulDiv(handle.y, to.height(), kVirtualExtent)};
      return std::abs(at.x - point->x) <= kReach && std::abs(at.y - point->y) <= kReach;
    });
    if (!isHit) continue;
    *element = item.element;
    return 1;
  }
  return 0;
}

}  // namespace vr
