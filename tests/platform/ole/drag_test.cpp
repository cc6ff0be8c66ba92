/*
 * Drops data on windows with dropOn and checks both the effect it returns and what the target
 * received. The registered target first names an effect in OnDragEnter; if the source allows it,
 * OnDrop takes the data and may still refuse. Targets are registered as plain pointers, so they
 * have to live as long as they can be called.
 */
#include <stdexcept>

#include "platform/ole/ole.h"
#include "platform/window/window.h"

using namespace vr;

namespace {

struct TextTarget : DropTarget {  // copies texts, moves them with the control key
  std::string seen;
  DropEffect OnDragEnter(const DataObject& data, uint32_t keys, Point) override {
    if (!data.has(CF_UNICODETEXT)) return DropNone;
    return keys & MK_CONTROL ? DropMove : DropCopy;
  }
  bool OnDrop(const DataObject& data, DropEffect effect, Point at) override {
    if (data.data(CF_UNICODETEXT) == "bad") throw std::runtime_error("refused");
    seen += data.data(CF_UNICODETEXT).value_or("") + (effect == DropMove ? " moved " : " copied ");
    // Refuses on the right half only after the text was taken, so a test can tell a late refusal
    // from a drop that never arrived.
    return at.x < 50;
  }
};
std::shared_ptr<DataObject> text(std::string t) {
  auto data = std::make_shared<COleDataSource>();
  data->CacheGlobalData(CF_UNICODETEXT, std::move(t));
  return data;
}

}  // namespace

TEST_CASE("a window takes what is dropped on it, as its target says") {
  CWnd window;
  REQUIRE(window.Create(nullptr, {0, 0, 100, 100}, 0));
  TextTarget target;
  // No target is registered yet, so the window takes nothing.
  CHECK(dropOn(window, text("early"), DropCopy, {10, 10}) == DropNone);
  registerDropTarget(window, &target);
  auto picture = std::make_shared<COleDataSource>();
  picture->CacheGlobalData(CF_DIB, "?");
  // An empty "seen" means that OnDrop was not called. "three" asks for a move where only a copy is
  // allowed, and the picture has no text; both stop before the drop. "four" lands at x = 60, is
  // received, and still ends as DropNone.
  struct {
    std::shared_ptr<DataObject> data;
    uint32_t allowed, keys;
    Point at;
    DropEffect effect;
    std::string seen;
  } cases[] = {
      {text("one"), DropCopy | DropMove, 0, {10, 10}, DropCopy, "one copied "},
      {text("two"), DropCopy | DropMove, MK_CONTROL, {10, 10}, DropMove, "two moved "},
      {text("three"), DropCopy, MK_CONTROL, {10, 10}, DropNone, ""},    // may not be moved
      {text("four"), DropCopy, 0, {60, 10}, DropNone, "four copied "},  // refused in the end
      {picture, DropCopy, 0, {10, 10}, DropNone, ""},
  };
  for (auto& c : cases) {
    target.seen = "";
    CHECK(dropOn(window, c.data, c.allowed, c.at, c.keys) == c.effect);
    CHECK(target.seen == c.seen);
  }
  // An exception from OnDrop reaches the caller of dropOn and is not turned into an effect.
  CHECK_THROWS_AS(dropOn(window, text("bad"), DropCopy, {10, 10}), std::runtime_error);
  registerDropTarget(window, nullptr);
  CHECK(dropOn(window, text("late"), DropCopy, {10, 10}) == DropNone);
  window.DestroyWindow();
}

TEST_CASE("a window may go while something is dropped on it") {
  // The target destroys its own window in OnDrop, so dropOn has to manage without the window
  // afterwards. DestroyWindow's true becomes the answer of OnDrop, and the effect stays DropCopy.
  struct Closing : DropTarget {
    CWnd window;
    DropEffect OnDragEnter(const DataObject&, uint32_t, Point) override { return DropCopy; }
    bool OnDrop(const DataObject&, DropEffect, Point) override { return window.DestroyWindow(); }
  } target;
  REQUIRE(target.window.Create(nullptr, {0, 0, 100, 100}, 0));
  registerDropTarget(target.window, &target);
  CHECK(dropOn(target.window, text("last"), DropCopy, {10, 10}) == DropCopy);
  CHECK(!target.window);
}
