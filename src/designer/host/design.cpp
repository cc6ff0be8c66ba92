#include "designer/host/design.h"

#include "platform/com/safe_array.h"
#include "report/commands/report_command.h"
#include "report/definition/report_definition.h"

namespace vr {

// ---- Arguments

HostWindow::HostWindow(int32_t handle) : window_(handle ? windowFrom(HWND(handle)) : nullptr) {
  if (handle && !window_) throw COleException(E_INVALIDARG);
}

HostDevice::HostDevice(int32_t handle) : device_(CDC::from(HDC(handle))) {
  if (!device_) throw COleException(E_INVALIDARG);
}

ObjectList::ObjectList(ServedBody& body, const VARIANT& given) {
  int32_t first = 0, last = -1;
  if (given.vt != (VT_ARRAY | VT_DISPATCH) || !given.parray || SafeArrayGetDim(given.parray) != 1)
    throw COleException(DISP_E_TYPEMISMATCH);
  refuse(SafeArrayGetLBound(given.parray, 1, &first));
  refuse(SafeArrayGetUBound(given.parray, 1, &last));
  for (int64_t i = first; i <= last; ++i) {
    const auto index = int32_t(i);
    IDispatch* element = nullptr;
    refuse(SafeArrayGetElement(given.parray, &index, &element));
    const auto held = ComPtr<IDispatch>::adopt(element);
    auto* object = detail::objectOf<RDReportObject>(body, element);
    if (!object) throw COleException(E_INVALIDARG);
    objects_.push_back(object);
  }
}

// ---- Bodies

HRESULT DesignBody::admits(Need need) const {
  // A section can be in its design state while another one is printed.
  const HRESULT admitted = owner_.admits(need);
  return failed(admitted) ? admitted : reportAdmits(document(), need);
}

RDReportDefinition& DesignBody::report() const {
  RDReportDefinition* definition = document()->GetReportDefinition();
  if (!definition) throw COleException(E_POINTER);
  return *definition;
}

void DesignBody::requireReady() const {
  refuse(admits(Need::Ready));
}

void DesignBody::requireEndBelow(const RDSection& start, const RDSection* end) const {
  if (end && report().GetSectionIndex(end) < report().GetSectionIndex(&start))
    throw COleException(E_INVALIDARG);
}

Status DesignBody::submit(std::unique_ptr<QMCommand> command) const {
  requireReady();
  return document()->ConfirmAndSubmitCommand(std::move(command));
}

// ---- Ends of members

Status unlessCancelled(ErrorCode e) {
  return QMIsUserCancelled(e) ? Status() : e;
}

Status endDatabaseChange(RDReportDocument& report, ChangeCode change) {
  if (auto e = report.SubmitCommand(std::make_unique<HistoryBarrierCommand>(report))) return e;
  report.SetModified(true);
  report.UpdateAllViews(nullptr, change);
  return {};
}

}  // namespace vr
