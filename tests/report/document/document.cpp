// The tree of reports, change notices, commands and events.
#include <set>

#include "files.h"
#include "framework/document/history.h"
#include "model/IReportChangeSink.h"
#include "model/IReportEvent.h"
#include "report/bands/layout_edits.h"
#include "report/commands/objects/move_resize.h"
#include "report/definition/change.h"
#include "report/document/report_template.h"
#include "report/objects/blob_object.h"

using namespace vr;

namespace {

// On the stack, and listening for as long as it lives.
template <class I>
class Listener : public I {
 public:
  // Only finds the connection point. Subscribing is left to listen(), which the derived structs
  // call in their constructor body, when their own members exist and their overrides are in force.
  Listener(RDReportDocument& report, const GUID& iid) {
    REQUIRE(report.FindConnectionPoint(iid, point_.out()) == S_OK);
  }
  // An object has no direct way to its connection points, so they are asked for through its proxy.
  Listener(RDReportObject& object, const GUID& iid) {
    ComPtr<IConnectionPointContainer> points;
    const GUID& container = IConnectionPointContainer::iid;
    REQUIRE(object.GetProxy()->ExternalQueryInterface(container, points.outVoid()) == S_OK);
    REQUIRE(points->FindConnectionPoint(iid, point_.out()) == S_OK);
  }
  void listen() { REQUIRE(point_->Advise(this, &cookie_) == S_OK); }
  // Has to unsubscribe before the memory goes, or the report would call a dead sink; point_ still
  // holds the connection point here.
  virtual ~Listener() { static_cast<void>(point_->Unadvise(cookie_)); }
  HRESULT QueryInterface(const GUID&, void** out) override {
    *out = static_cast<I*>(this);
    return S_OK;
  }
  // Fixed counts, because the scope decides the lifetime: a client's Release must never delete an
  // object on the stack.
  uint32_t AddRef() override { return 2; }
  uint32_t Release() override { return 1; }

 private:
  ComPtr<IConnectionPoint> point_;
  uint32_t cookie_ = 0;
};

struct Changes : Listener<IReportChangeSink> {
  explicit Changes(RDReportDocument& report) : Listener(report, IReportChangeSink::iid) { listen(); }
  // An exclamation mark records that a notice object came with the code. The returned answer can
  // be set by a test, to end the round early.
  HRESULT ReportChanged(int32_t code, IUnknown* notice) override {
    heard += std::to_string(code) + (notice ? "! " : " ");
    return answer;
  }
  std::string heard;
  HRESULT answer = S_OK;
};

struct Properties : Listener<IPropertyNotifySink> {
  explicit Properties(RDReportObject& object) : Listener(object, IPropertyNotifySink::iid) { listen(); }
  HRESULT OnChanged(int32_t id) override {
    heard.insert(id);
    return S_OK;
  }
  HRESULT OnRequestEdit(int32_t) override { return S_OK; }
  // A set, as the order and repetition of the notices do not matter.
  std::set<int32_t> heard;  // dispatch ids
};

struct Events : Listener<IDispatch> {
  explicit Events(RDReportDocument& report) : Listener(report, IReportEvent::iid) { listen(); }
  HRESULT GetTypeInfoCount(uint32_t*) override { return E_NOTIMPL; }
  HRESULT GetTypeInfo(uint32_t, uint32_t, ITypeInfo**) override { return E_NOTIMPL; }
  HRESULT GetIDsOfNames(const GUID&, const char16_t* const*, uint32_t, uint32_t, int32_t*) override {
    return E_NOTIMPL;
  }
  HRESULT Invoke(int32_t id, const GUID&, uint32_t, uint16_t, DISPPARAMS* arguments, VARIANT*, EXCEPINFO*,
                 uint32_t*) override {
    // Automation passes arguments in reverse, so element 0 is the last one.
    VARIANT& last = arguments->rgvarg[0];
    heard += std::to_string(id) + (last.vt == VT_I4 ? "(" + std::to_string(last.lVal) + ") " : " ");
    // Sets the flag passed by reference, which is how a client says yes to events such as
    // FireNoData.
    if (last.vt == (VT_BOOL | VT_BYREF)) *static_cast<VARIANT_BOOL*>(last.byref) = VARIANT_TRUE;
    // Fails every time, so that each test also shows that a failing client does not keep the event
    // from the next.
    return E_FAIL;
  }
  std::string heard;
};

// Marks the document as modified when it runs, which lets a test see whether a command was carried
// out or refused.
struct Edit : QMCommand {
  Edit(QMDoc& document, bool undoable) : QMCommand(document), undoable(undoable) {}
  bool CanUndo() const override { return undoable; }
  ErrorCode Do() override {
    document.SetModified(true);
    return 0;
  }
  ErrorCode Undo() override { return 0; }
  bool undoable;
};

}  // namespace

TEST_CASE("Sinks get the notice only with some codes") {
  Kept<FiledReport> report = FiledReport::empty();
  Changes first(*report), second(*report);
  QMChangeData notice;
  // The notice is handed in here but must not reach the sinks: 1005 is heard without its mark,
  // unlike 1038.
  report->UpdateAllViews(nullptr, ChangeDataDiscarding, &notice);
  report->sources().DiscardSavedData(true);
  report->BroadcastRefreshState(true);
  CHECK(second.heard == "1005 1038! 1072 ");

  first.answer = S_FALSE;  // ends the round
  report->UpdateAllViews(nullptr, ChangeTitle);
  // Neither a suspended report nor a closing one tells its sinks anything, so both ChangeReport
  // rounds leave no trace.
  report->notificationsSuspended = true;
  report->UpdateAllViews(nullptr, ChangeReport);
  report->notificationsSuspended = false;
  report->SetClosing(true);
  report->UpdateAllViews(nullptr, ChangeReport);
  CHECK((first.heard == "1005 1038! 1072 1053 " && second.heard == "1005 1038! 1072 "));
}

TEST_CASE("A deleted subreport leaves the main report's notices and parameters working") {
  Kept<FiledReport> report = FiledReport::sample(1);
  Changes changes(*report);
  RDReportDocument* held = report->GetSubreport(0);
  // The hold keeps the subreport alive beyond its removal, so that its emptied state can be looked
  // at. It must be dropped again.
  held->AddHold();
  must(RemoveObject(report->definition(), *report->definition().GetSubreportObjects()[0]));
  CHECK((held->IsClosing() && !held->GetReportDefinition() && !held->HasSavedData(true)));
  held->DropHold();
  CHECK((!report->IsClosing() && report->parameters->AreValuesComplete(true)));
  CHECK(report->sources().GetDataSourceAt(0)->GetChildren().size() == 1);

  // Forgets what the removal itself announced, so that only the notice of the next change is
  // compared.
  changes.heard.clear();
  report->definition().SetSuppressPrintingIfNoRecords(true);
  CHECK(changes.heard == "1051 ");
}

TEST_CASE("Whoever shows a picture's properties hears of its cropping and its scale") {
  Kept<FiledReport> report = FiledReport::empty();
  RDSection& details = *report->definition().GetSection(AreaKind::Detail);
  auto& photo = static_cast<RDBlobFieldObject&>(details.AddObject(
      std::make_unique<RDBlobFieldObject>(&details, &fieldOf(report->definition(), "Orders.Photo"))));
  photo.SetNaturalSize({2000, 1000});
  photo.ComputeCropScale({});
  // The rows run on the same photo, one after the other. The second moves the crop of 1000 to the
  // opposite side, so the size stays the same and comparing sizes alone would miss the change.
  const std::pair<const char*, std::function<void()>> kChanges[] = {
      {"cropped",
       [&] {
         photo.ComputeCropScale({{1000, 0, 0, 0}});
       }},
      {"cropped at the other side, with the same size",
       [&] {
         photo.ComputeCropScale({{0, 0, 1000, 0}});
       }},
      {"resized",
       [&] {
         must(report->SubmitCommand(std::make_unique<MoveResizeCommand>(
             *report, photo, MoveResizeRequest{.rect = {0, 0, 3000, 1000}})));
       }},
  };
  for (const auto& [change, make] : kChanges) {
    CAPTURE(change);
    // Subscribed anew for every change, so that ids heard earlier cannot make up for missing ones.
    const Properties properties(photo);
    make();
    for (int32_t id = 237; id <= 242; ++id) CHECK(properties.heard.contains(id));
  }
}

TEST_CASE("A change through the object model ends undo and redo") {
  Kept<FiledReport> report = FiledReport::sample(1);
  // Two edits and one undo leave one command on either side, so that both names exist before they
  // are expected to vanish.
  for (int i = 0; i < 2; ++i) must(report->ConfirmAndSubmitCommand(std::make_unique<Edit>(*report, true)));
  must(report->Undo());
  std::string name;
  REQUIRE((report->GetUndoName(name) && report->GetRedoName(name)));
  // Recorded on the subreport, but it is the history of the main report that ends.
  CHECK(report->GetSubreport(0)->RecordChange() == 0);
  CHECK((!report->GetUndoName(name) && !report->GetRedoName(name)));
}

TEST_CASE("A command that cannot be undone is confirmed first") {
  for (int answer : {IDYES, IDNO}) {
    Kept<FiledReport> report = FiledReport::empty();
    // Starts clean, so that the flag afterwards tells whether the command ran. Declining is no
    // error: the result is 0 for both answers.
    report->SetModified(false);
    DialogScript::answer("", answer);
    CHECK(!report->ConfirmAndSubmitCommand(std::make_unique<Edit>(*report, false)));
    CHECK((DialogScript::failures() == "" && report->IsModified() == (answer == IDYES)));
  }
}

TEST_CASE("A dialog edits nothing while pages are made") {
  Kept<FiledReport> report = FiledReport::sample(1);
  report->BeginPrintFormatting();
  // The main report is making pages, and that blocks its subreports as well. The edit is refused
  // with an error, not put off.
  CHECK(report->GetSubreport(0)->ConfirmAndSubmitCommand(std::make_unique<Edit>(*report, true)) ==
        error::fileInUse);
  report->EndPrintFormatting();
  CHECK(!report->ConfirmAndSubmitCommand(std::make_unique<Edit>(*report, true)));
}

TEST_CASE("Events reach all clients, also behind one that fails") {
  Kept<FiledReport> report = FiledReport::empty();
  // With no client there is nobody to set the flag, so the answer is false.
  CHECK(!report->FireNoData());
  Events first(*report), second(*report);
  CHECK(report->FireNoData());
  report->FireBeforeFormatPage(7, nullptr);
  report->FireAfterFormatPage(7, nullptr);
  VARIANT fields{};
  CHECK(report->FireFieldMapping(fields, fields));
  CHECK(second.heard == "1 2(7) 3(7) 484 ");
}

TEST_CASE("The main report keeps what its subreports share") {
  Kept<FiledReport> report = FiledReport::sample(1);
  RDReportDocument& subreport = *report->GetSubreport(0);
  CHECK(subreport.GetSpillStorage() == report->GetSpillStorage());
  // One counter serves the whole tree, so the main report goes on from the number the subreport
  // got.
  const uint16_t readings = subreport.BumpDataReadCounter();
  CHECK(report->BumpDataReadCounter() == readings + 1);
  report->SetMessagePumping(false);
  // The main report decides: switching it on at the subreport has no effect.
  subreport.SetMessagePumping(true);
  CHECK((!subreport.IsMessagePumping() && !subreport.PumpMessages()));

  for (bool fixed : {true, false}) {
    // A fixed date survives the loss of the pages; any other goes back to -1 and is seen so from
    // the subreport too.
    report->SetPrintDate(2451545, fixed);
    report->UpdateAllViews(nullptr, ChangeReport);  // the pages go
    CHECK(subreport.GetPrintDate() == (fixed ? 2451545 : -1));
  }
  report->SetPrintDate(2451545, false);
  // While pages are being made the same notice must leave the date alone, even one that is not
  // fixed.
  report->BeginPrintFormatting();
  subreport.UpdateAllViews(nullptr, ChangeReport);  // not while they are printed
  report->EndPrintFormatting();
  CHECK(subreport.GetPrintDate() == 2451545);
  report->SetClosing(true);
  CHECK(subreport.IsClosing());
}

TEST_CASE("Subreports are found by the first with the name") {
  Kept<FiledReport> report = FiledReport::sample(1);
  report->addSubreport("Lines");
  CHECK((report->FindSubreportByName("Lines", nullptr) && !report->FindSubreportByName("lines", nullptr)));
  // The second argument is a subreport to leave out. The search ends at the first one with the
  // name, so leaving that out gives null although another "Lines" was added.
  CHECK(!report->FindSubreportByName("Lines", report->GetSubreport(0)));
  CHECK(report->GetSubreport(1)->FindSubreportByName("Lines", report->GetSubreport(2)));
  // Ids run one ahead of the index here, and an index beyond the last gives null.
  CHECK((report->FindSubreportById(3) == report->GetSubreport(2) && !report->GetSubreport(3)));
}

TEST_CASE("Features by the version of the file") {
  // The letter counts as well: 5.0a lacks feature 1282 and 5.0b has it. A higher version need not
  // have everything, as 8.0a lacks 1283.
  const struct {
    FileVersion version;
    uint16_t feature;
    bool supported;
  } cases[] = {
      {{5, 0, 'a'}, 1282, false}, {{5, 0, 'b'}, 1282, true}, {{5, 1}, 1537, true},
      {{5, 0}, 1552, true},       {{5, 0}, 257, true},       {{8, 0, 'a'}, 1283, false},
  };
  Kept<RDReportDocument> report = RDReportDocTemplate::GetInstance().CreateNewDocument();
  for (auto& c : cases) {
    report->fileVersion = c.version;
    CHECK(report->IsFeatureSupported(c.feature) == c.supported);
  }
}

TEST_CASE("The report knows a parameter set while somebody holds it, and equal ones once") {
  Kept<FiledReport> report = FiledReport::sample(1);
  // Both are objects of their own. The first has the same contents as the report's set; the second
  // is made to differ by its option word.
  auto equal = makeRef<DSReportParameters>(*report->parameters), other = makeRef<DSReportParameters>(*equal);
  other->optionWord = 1;
  // Added through the subreport but listed by the main report, where the equal set is not entered
  // a second time.
  for (auto& set : {equal, other}) report->GetSubreport(0)->AddParameterSet(*set);
  CHECK(report->GetParameterSets() == std::vector{report->parameters.get(), other.get()});
  report->DropParameterSetsWithoutValues();
  CHECK(report->GetParameterSets() == std::vector{other.get()});
  // This was the last reference. The list does not keep a set alive, so the set leaves it when it
  // is destroyed.
  other = nullptr;
  CHECK(report->GetParameterSets().empty());
  // This set is still held when the report goes, so its own end must no longer reach back to the
  // report.
  report->AddParameterSet(*equal);
  report = nullptr;  // the set outlives it
}
