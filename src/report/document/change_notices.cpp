// Every change of the model ends here: proxies announce their properties, hosts hear of it, and pages that it
// made stale go. Also the commands that make changes, and the events for clients.
#include "framework/app/message.h"
#include "model/IReportChangeSink.h"
#include "platform/com/variant.h"
#include "platform/window/message_box.h"
#include "report/bands/section.h"
#include "report/definition/change.h"
#include "report/document/held_document.h"
#include "report/document/report_tree.h"
#include "report/document/report_use.h"
#include "report/document/without_undo.h"
#include "report/needs/automation.h"
#include "report/needs/output.h"
#include "report/objects/picture_object.h"
#include "report/sources/data_source_manager.h"
#include "text_ids.h"

namespace vr {
namespace {

// Dispatch ids of properties, and of the events that a report fires.
constexpr int32_t kName = -800, kHeight = 105, kSubreportName = 158;
enum Event : int32_t { NoData = 1, BeforeFormatPage, AfterFormatPage, FieldMapping = 484 };

// Sinks get the notice only with these codes, from the first to the last of each pair.
constexpr std::pair<int32_t, int32_t> kCodesWithNotice[] = {
    {1000, 1004}, {1008, 1018}, {1020, 1031}, {1033, 1035}, {1037, 1038}, {1040, 1040},
    {1042, 1043}, {1045, 1046}, {1049, 1049}, {1054, 1054}, {1056, 1068}, {2000, 2005},
};

bool carriesNotice(int32_t code) {
  return std::ranges::any_of(kCodesWithNotice,
                             [&](auto run) { return code >= run.first && code <= run.second; });
}

void raise(QMObjectWithProxy& object, int32_t dispatchId) {
  if (object.GetExistingProxy()) firePropertyChange(object, dispatchId);
}

void raiseForObject(int32_t code, RDReportObject& object) {
  switch (code) {
    case ChangeObjectMoved:
      object.RaisePositionChanges();
      // A picture's scale follows its size.
      if (auto* picture = dynamic_cast<RDGraphicObject*>(&object)) picture->RaiseCropScaleChanges();
      return;
    case ChangeFieldFormat: return object.RaisePropertyChanges(true);
    case ChangeObjectFont: return object.RefreshTextProxy();
    case ChangeObjectFormat: return object.RaiseObjectFormatChanges();
    case ChangeObjectProperties: return object.RaiseBorderChanges();
    case ChangeTextEdited:
    case ChangeTextFormat:
    case ChangeTextAlignment:
      if (object.GetExistingProxy()) releaseFontObject(object);
  }
}

// A run tells of its failure before the report takes back what it has done. Whoever hears of that may make
// calls, and each call begins without errors.
class KeptErrorInfo {
 public:
  KeptErrorInfo() { static_cast<void>(GetErrorInfo(0, info_.out())); }
  KeptErrorInfo(const KeptErrorInfo&) = delete;
  ~KeptErrorInfo() { static_cast<void>(SetErrorInfo(0, info_.get())); }

 private:
  ComPtr<IErrorInfo> info_;
};

// What the object model changes cannot be taken back, and neither can what came before it.
struct ClientChange : QMCommand {
  using QMCommand::QMCommand;
  ErrorCode Do() override { return 0; }
};

VARIANT byReference(VarType type, void* value) {
  VARIANT argument{};
  argument.vt = VarType(type | VT_BYREF);
  argument.byref = value;
  return argument;
}

}  // namespace

void RDReportDocument::UpdateAllViews(QMView*, int32_t hint, QMChangeData* notice) {
  if (IsClosing()) return;
  const HeldDocument held(*this);
  // While pages are made, only a section's own event may change something, which no reading minds.
  if (sources_ && !IsPrintFormatting()) sources_->OnDocumentChange(hint);
  UpdateDesignerProxies(hint, notice);
  if (!notificationsSuspended) FireChangeToSinks(hint, notice);
  if (notice && (hint == ChangeObjectInserted || hint == ChangeObjectRemoved || hint == ChangeObjectName))
    updateReportMembers(GetMainReport(), hint, *notice);
}

void RDReportDocument::UpdateDesignerProxies(int32_t hint, QMChangeData* notice) {
  if (auto* about = dynamic_cast<ReportObjectNotice*>(notice)) {
    raiseForObject(hint, about->object);
  } else if (auto* about = dynamic_cast<SectionIndexNotice*>(notice)) {
    if (hint == ChangeSectionHeight) raise(about->section, kHeight);
    if (hint == ChangeSections) about->section.NotifyOptionsChanged();
  } else if (auto* about = dynamic_cast<RenameNotice*>(notice)) {
    const bool isObject = dynamic_cast<RDReportObject*>(&about->object);
    if (hint == ChangeObjectName && (isObject || dynamic_cast<RDSection*>(&about->object)))
      raise(about->object, kName);
    if (hint == ChangeSubreportName && isObject) raise(about->object, kSubreportName);
  }
}

void RDReportDocument::FireChangeToSinks(int32_t hint, QMChangeData* notice) {
  auto tell = [&](IUnknown* shown) {
    const KeptErrorInfo failure;
    // Whatever but S_OK a sink answers ends the round; the change stands.
    static_cast<void>(changes_.notify<IReportChangeSink>(
        [&](IReportChangeSink& sink) { return sink.ReportChanged(hint, shown) == S_OK ? S_OK : E_FAIL; }));
  };
  // Fields are counted in the middle of other work, such as compiling: what it is about must not go
  // meanwhile.
  std::optional<ReportUse> looking;
  if (changes_.hasSinks() && (hint == ChangeFieldUsed || hint == ChangeFieldUnused))
    looking.emplace(*this, ReportUse::Kind::Reading);
  if (changes_.hasSinks() && notice && carriesNotice(hint))
    withClientNotice(*this, hint, *notice, tell);
  else
    tell(nullptr);
  if (printFormatting_) return;
  RDReportDocument& main = GetMainReport();
  if (!main.IsPrintFormatting()) return main.ResetFormatters(true);
  // A subreport that runs by itself keeps its pages, and the print date.
  forEachReport(main, [](RDReportDocument& report) {
    if (!report.printFormatting_) report.formatters_.DeleteAll();
  });
}

void RDReportDocument::BroadcastRefreshState(bool refreshed) {
  forEachReport(*this, [&](RDReportDocument& report) {
    QMChangeData notice;
    notice.value = refreshed;
    report.UpdateAllViews(nullptr, ChangeRefreshState, &notice);
  });
}

// ---- Commands

ErrorCode RDReportDocument::RecordChange() {
  return guarded([&] { return SubmitCommand(std::make_unique<ClientChange>(*this)); });
}

ErrorCode RDReportDocument::ConfirmAndSubmitCommand(std::unique_ptr<QMCommand> command) {
  if (!command) return 0;
  // A dialog may have been open since before the run, which serves messages while it reads.
  if (IsPrintFormatting()) return QMSetError(error::fileInUse);
  if (command->BlocksUndo() && !ConfirmsWithoutUndo()) return 0;
  return SubmitCommand(std::move(command));
}

bool ConfirmsWithoutUndo() {
  return QMMessageBoxIds(textId::confirmCommand, textId::askNotUndoable,
                         MB_YESNO | MB_DEFBUTTON2 | MB_ICONEXCLAMATION) == IDYES;
}

bool MayEmptyHistory(const QMDoc& document) {
  std::string name;
  return (!document.GetUndoName(name) && !document.GetRedoName(name)) || ConfirmsWithoutUndo();
}

// ---- Events

bool RDReportDocument::FireNoData() {
  VARIANT_BOOL cancel{};
  VARIANT arguments[] = {byReference(VT_BOOL, &cancel)};
  if (definition_) events_.fire(NoData, arguments);
  return cancel;
}

void RDReportDocument::firePageEvent(int32_t dispatchId, int32_t page, DSRecordReader* reader) {
  if (!HasEventSinks()) return;
  const ReportFaces::EventScope handled(GetFaces(), reader);
  VARIANT arguments[] = {Variant(page)};
  events_.fire(dispatchId, arguments);
}

void RDReportDocument::FireBeforeFormatPage(int32_t page, DSRecordReader* reader) {
  firePageEvent(BeforeFormatPage, page, reader);
}

void RDReportDocument::FireAfterFormatPage(int32_t page, DSRecordReader* reader) {
  firePageEvent(AfterFormatPage, page, reader);
}

bool RDReportDocument::FireFieldMapping(VARIANT& reportFields, const VARIANT& databaseFields) {
  VARIANT_BOOL useDefault = VARIANT_TRUE;  // unless a handler says otherwise
  // The last argument comes first.
  VARIANT arguments[] = {byReference(VT_BOOL, &useDefault), databaseFields,
                         byReference(VT_VARIANT, &reportFields)};
  if (definition_) events_.fire(FieldMapping, arguments);
  return useDefault;
}

}  // namespace vr
