#include "automation/served/property_notices.h"

#include "report/needs/automation.h"

namespace vr {

void firePropertyChange(QMObjectWithProxy& object, int32_t dispatchId) {
  auto* notifier = dynamic_cast<PropertyNotifier*>(object.GetExistingProxy());
  if (!notifier) return;
  static_cast<void>(notifier->propertyNotices().notify<IPropertyNotifySink>(
      [=](IPropertyNotifySink& sink) { return sink.OnChanged(dispatchId); }));
}

}  // namespace vr
