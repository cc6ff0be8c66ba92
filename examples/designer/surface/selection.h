// The selected objects, in the order in which they were selected.
#pragma once
#include <functional>
#include <span>
#include <vector>

#include "client/ReportObject.h"

class Selection {
 public:
  // `repaint` hears of each object that becomes selected or is no longer.
  explicit Selection(std::function<void(const vr::client::ReportObject&)> repaint)
      : repaint_(std::move(repaint)) {}
  std::function<void()> onChange;

  void set(std::vector<vr::client::ReportObject>);
  void toggle(const vr::client::ReportObject&);
  void drop(const vr::client::ReportObject&);

  std::span<const vr::client::ReportObject> all() const { return objects_; }
  bool contains(const vr::client::ReportObject&) const;
  vr::client::ReportObject only() const;  // empty, unless exactly one is selected
  vr::client::Value list() const;         // the objectList of IDReport

 private:
  std::vector<vr::client::ReportObject> objects_;
  std::function<void(const vr::client::ReportObject&)> repaint_;
};
