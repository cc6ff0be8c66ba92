// For the .cpp files of this folder: sees the events of an object before the object does.
#pragma once
#include <QEvent>
#include <QObject>
#include <functional>

namespace vr {

class EventFilter : public QObject {
 public:
  EventFilter(QObject* of, std::function<bool(QEvent*)> f) : QObject(of), filter_(std::move(f)) {
    of->installEventFilter(this);
  }
  bool eventFilter(QObject*, QEvent* e) override { return filter_(e); }  // true: the object does not get it

 private:
  std::function<bool(QEvent*)> filter_;
};

}  // namespace vr
