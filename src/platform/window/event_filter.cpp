/*
 * Wraps the function in a QObject, which Qt needs for an event filter, and makes the watched
 * object its parent and owner.
 */
#include "platform/window/event_filter.h"

#include <QObject>

namespace vr {

namespace {
class Filter : public QObject {
 public:
  Filter(QObject* of, std::function<bool(QEvent*)> f) : QObject(of), filter_(std::move(f)) {}
  bool eventFilter(QObject*, QEvent* e) override { return filter_(e); }

 private:
  std::function<bool(QEvent*)> filter_;
};
}  // namespace

QObject* filterEvents(QObject* of, std::function<bool(QEvent*)> f) {
  auto* filter = new Filter(of, std::move(f));
  // Qt asks the newest filter first, so one added later can withhold events from this one.
  of->installEventFilter(filter);
  return filter;
}

}  // namespace vr
