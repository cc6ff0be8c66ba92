// Clients that show an object's properties hear of their changes: its IPropertyNotifySink connection point.
#pragma once
#include "automation/served/body.h"
#include "framework/objects/connection_point.h"

namespace vr {

class PropertyNotifier {
 public:
  virtual QMConnectionPoint& propertyNotices() = 0;

 protected:
  ~PropertyNotifier() = default;
};

template <class Base>
class PropertyNotices : public Parts<Base, Connectable>, public PropertyNotifier {
 public:
  using Parts<Base, Connectable>::Parts;
  QMConnectionPoint& propertyNotices() override { return properties_; }

 protected:
  std::vector<CConnectionPoint*> connectionPoints() override { return {&properties_}; }

 private:
  QMConnectionPoint properties_{*this, IPropertyNotifySink::iid};
};

}  // namespace vr
