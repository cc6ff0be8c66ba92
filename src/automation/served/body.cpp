#include "automation/served/body.h"

#include <optional>

#include "automation/served/arguments.h"
#include "platform/window/ole_color.h"
#include "report/bands/section.h"
#include "report/document/report_document.h"
#include "report/document/report_use.h"
#include "report/needs/automation.h"
#include "report/objects/report_object.h"

namespace vr {
namespace {

// A handler may let go of the object's last reference while the object works for it.
class HeldForCall {
 public:
  explicit HeldForCall(CCmdTarget& object) : object_(object.RefCount() ? &object : nullptr) {
    if (object_) object_->ExternalAddRef();
  }
  HeldForCall(const HeldForCall&) = delete;
  ~HeldForCall() {
    if (object_) object_->ExternalRelease();
  }

 private:
  CCmdTarget* object_;
};

// While a design host's member works, a dialog may be open, in whose loop programs go on. A run that begins
// there serves no messages, or the user could go on in the dialog and change the report.
class WithoutMessages {
 public:
  explicit WithoutMessages(RDReportDocument& main) : main_(main), served_(main.IsMessagePumping()) {
    main_.SetMessagePumping(false);
  }
  WithoutMessages(const WithoutMessages&) = delete;
  ~WithoutMessages() { main_.SetMessagePumping(served_); }

 private:
  RDReportDocument& main_;
  const bool served_;
};

bool refusesChanges(RDReportDocument& report) {
  return ReportUse::IsReading(report) || ReportUse::RefusesChanges(report);
}

// What a member does with its report while it works, and whether it may begin. Those that only ask for an
// object do no work; the runs that some of them begin hold the report by themselves.
class MemberUse {
 public:
  MemberUse(ServedBody& body, Need need) {
    if (need != Need::Idle && need != Need::Ready && need != Need::Editable) return;
    RDReportDocument* report = body.document();
    if (!report) return;
    // What a handler of a format event sets ends with that printing.
    const bool edits = need == Need::Ready || (need == Need::Editable && !report->IsPrintFormatting());
    if (edits)
      isRefused = refusesChanges(*report);
    else if (need == Need::Idle)
      isRefused = ReportUse::IsReading(*report) || ReportUse::RefusesReading(*report);
    if (isRefused) return;
    const bool designs = need != Need::Editable && dynamic_cast<DesignerFace*>(&body);
    use_.emplace(*report, designs              ? ReportUse::Kind::Design
                          : need == Need::Idle ? ReportUse::Kind::Reading
                                               : ReportUse::Kind::Change);
    if (designs && need == Need::Ready) silent_.emplace(report->GetMainReport());
  }
  bool isRefused = false;

 private:
  std::optional<ReportUse> use_;
  std::optional<WithoutMessages> silent_;
};

// The section of an object that stands in one; null for others.
const RDSection* sectionOf(const QMObjectWithProxy& object) {
  if (auto* section = dynamic_cast<const RDSection*>(&object)) return section;
  auto* shown = dynamic_cast<const RDReportObject*>(&object);
  return shown ? shown->GetSection() : nullptr;
}

HRESULT objectAdmits(const QMObjectWithProxy* object, RDReportDocument* report, Need need) {
  if (!object) return E_POINTER;
  const RDSection* section = need == Need::Ready || need == Need::Editable ? sectionOf(*object) : nullptr;
  if (!section) return need == Need::Object ? S_OK : reportAdmits(report, need);
  const SectionState state = section->GetState();
  // Formats ask only here, when they are about to change.
  if (state == SectionState::Design && report && refusesChanges(*report)) return E_ACCESSDENIED;
  const bool admitted =
      state == SectionState::Design || (need == Need::Editable && state == SectionState::FormatEvent);
  return admitted ? S_OK : E_ACCESSDENIED;
}

}  // namespace

HRESULT runServed(const GUID& iid, ServedBody& body, Need need, Status (*run)(void*), void* call) {
  const HeldForCall held(body.counted());
  const AutomationCall errors;
  if (const HRESULT refused = body.admits(need); failed(refused)) return refused;
  const MemberUse use(body, need);
  if (use.isRefused) return E_ACCESSDENIED;
  Status status;
  try {
    status = run(call);
  } catch (const COleException& e) {
    status = e.status;
  } catch (...) {
    status = QMSetErrorFromException();
  }
  return status.error ? ErrorCodeToHResult(iid, status.error) : status.platform;
}

HRESULT reportAdmits(RDReportDocument* report, Need need) {
  if (need == Need::Anytime) return S_OK;
  if (!report || !report->GetReportDefinition()) return E_POINTER;
  const bool running = report->IsPrintFormatting();
  const bool admitted =
      need == Need::Object || (need == Need::Running ? running && report->GetFaces().eventReader : !running);
  return admitted ? S_OK : E_ACCESSDENIED;
}

void ServedBody::RecordChange() const {
  RDReportDocument* report = document();
  if (report && !report->IsPrintFormatting()) QMThrowError(report->RecordChange());
}

QMObjectWithProxy* engineObject(const RDReportDocument* report, IUnknown* client) {
  QMObjectWithProxy* object = QMProxy::FromUnknown(client);
  const bool own = object && report && object->GetDocument() == report;
  if (client && !own) throw COleException(E_INVALIDARG);
  return object;
}

QMObjectWithProxy* engineObject(const RDReportDocument* report, const VARIANT& given) {
  return engineObject(report, IsVariantDispatch(given) ? VariantToDispatch(given) : VariantToUnknown(given));
}

Color translatedColour(uint32_t given) {
  const auto colour = OleTranslateColor(given);
  if (!colour) throw COleException(E_INVALIDARG);
  return *colour;
}

// ---- Whose body it is

HRESULT ServedProxy::admits(Need need) const {
  return objectAdmits(GetEngineObject(), document(), need);
}

RDReportDocument* ServedProxy::document() const {
  return dynamic_cast<RDReportDocument*>(GetParent());
}

void* ServedProxy::findPart(const GUID& iid) {
  void* found = QMProxy::findPart(iid);
  return found ? found : designer_.find(*this, iid);
}

void* DesignerFaces::find(ServedBody& body, const GUID& iid) {
  for (auto& face : faces_)
    if (void* found = face->find(iid)) return found;
  auto made = createDesignerFace(body, iid);
  return made ? faces_.emplace_back(std::move(made))->find(iid) : nullptr;
}

ServedWrapper::ServedWrapper(RDReportDocument& report) : QMDualWrapperObject(&report) {}

static QMProxy* neededProxy(QMObjectWithProxy& object) {
  QMProxy* proxy = object.GetProxy();
  if (!proxy) throw std::bad_alloc();
  return proxy;
}

ServedWrapper::ServedWrapper(QMObjectWithProxy& object)
    : QMDualWrapperObject(neededProxy(object)), proxy_(static_cast<QMProxy*>(GetParent())) {}

HRESULT ServedWrapper::admits(Need need) const {
  if (!GetParent()) return S_OK;
  return proxy_ ? objectAdmits(proxy_->GetEngineObject(), document(), need) : reportAdmits(document(), need);
}

RDReportDocument* ServedWrapper::document() const {
  return dynamic_cast<RDReportDocument*>(proxy_ ? proxy_->GetParent() : GetParent());
}

}  // namespace vr
