#include "automation/served/property_notices.h"

#include "report/needs/automation.h"

namespace vr {

// A client that hears of it may delete the object, on which the sender still counts: that ends the call.
void firePropertyChange(QMObjectWithProxy& object, int32_t dispatchId) {
  QMProxy* const proxy = object.GetExistingProxy();
  auto* notifier = dynamic_cast<PropertyNotifier*>(proxy);
  if (!notifier || !notifier->propertyNotices().hasSinks()) return;
  const ComPtr<IDispatch> held(proxy->GetIDispatch(/*addRef=*/false));
  static_cast<void>(notifier->propertyNotices().notify<IPropertyNotifySink>(
      [=](IPropertyNotifySink& sink) { return sink.OnChanged(dispatchId); }));
  static_cast<void>(engineObjectOf(*proxy));
}

}  // namespace vr
