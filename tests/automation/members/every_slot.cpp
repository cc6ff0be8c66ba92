// Whatever the tables of the object model declare for design hosts is there, and behaves.
#include <charconv>

#include "designed_report.h"
#include "designer_slots.h"
#include "model/IDFieldDefinition.h"
#include "model/IDSection.h"
#include "model/IDTextObject.h"
#include "model/IFieldDefinition.h"
#include "model/IReportObject.h"
#include "model/ISection.h"
#include "platform/com/categories.h"
#include "platform/window/script.h"

using namespace vr;

namespace {

// It is not 0, so what gets refused is a handle that leads nowhere rather than a missing one.
constexpr int32_t kNoHandle = 0x7ffffff0;

// A design with all that its slots depend on. Members are destroyed in reverse order, so the slots
// go before the walk they point into, and the walk before the report.
class HostedDesign {
 public:
  // The walk comes after the design, or it would miss objects, and the slots come after the walk,
  // as they point to its entries. It starts from the live document and not from a reopened file,
  // so edits show in the report at once.
  HostedDesign() {
    designEverything(report, folder_);
    walk.Visit("Report", static_cast<IDispatch*>(report.document().GetInterface(IDispatch::iid, false)));
    slots = designerSlots(walk);
  }
  // The slots of a copy would still point into the walk of the first one.
  HostedDesign(const HostedDesign&) = delete;

  TestReport report;
  ModelWalk walk;
  std::vector<DesignerSlot> slots;

 private:
  TestFolder folder_;
};

std::string described(const DesignerSlot& slot) {
  return slot.object->path + " " + slot.name();
}

// These members do without an object: the user chooses, or a line ends where it begins.
const std::set<std::string> kObjectMayLack = {
    "IDReport.editGroupSortOrder", "IDReport.findTextInDesigner", "IDReport.formatSections",
    "IDReport.insertChart",        "IDReport.insertGrandTotal",   "IDReport.insertSubtotal",
    "IDReport.insertSummary",      "IDReport.selectExpert",       "IDSection.insertBoxObject",
    "IDSection.insertLineObject",  "IDSection.pasteObject",       "IDReportObject.changeObjectBounds",
};

// What a host may do while the report is printed, beside asking: nothing of it changes the design.
const std::set<std::string> kNeverEdit = {
    "IDDatabaseFieldDefinition.browseData",
    "IDReport.LogOffServer",
    "IDReport.LogOnServer",
    "IDReport.cancelInsertOleObject",
    "IDReport.doSaveCopyAs",
    "IDReport.findTextInDesigner",
    "IDReport.setDesignerStartOptions",
    "IDReportObject.copyToClipboard",
    "IDReportObject.drawObject",
    "IDTextObject.copyTextToClipboard",
    "IDTextObject.deactivateTextObject",
    "IDTextObject.endEditing",
    "IDTextObject.endInsertingEmbeddedField",
    "IDTextObject.handleDoubleClick",
    "IDTextObject.handleLButtonDown",
    "IDTextObject.handleLButtonUp",
    "IDTextObject.handleMouseMove",
    "IDTextObject.handleOnScroll",
    "IDTextObject.setSelectionByPoint",
};
// True if the member may go on while the report is printed. A question word counts only when the
// member also has results, and getOleSize, getPictureSize and is3DChart are taken as edits in
// spite of their names. Other members need an entry in kNeverEdit.
bool onlyAsks(const DesignerSlot& slot) {
  const std::string name = slot.name(), member = name.substr(name.find('.') + 1);
  for (const char* question : {"can", "enable", "get", "has", "is", "need"})
    if (member.starts_with(question) && slot.hasResults() && member != "getOleSize" &&
        member != "getPictureSize")
      return member != "is3DChart";
  return kNeverEdit.contains(name);
}

// The dialogs that have opened while nobody played the user, in their order.
std::vector<uint16_t> dialogsIn(std::string_view failures) {
  // From "dialog 130 dialog 7" come 130 and 7. The word without a number after it is skipped, as
  // is a number above 65535, which does not fit. A dialog that opened twice is listed twice.
  std::vector<uint16_t> dialogs;
  constexpr std::string_view kBegin = "dialog ";
  for (size_t at = failures.find(kBegin); at != failures.npos; at = failures.find(kBegin, at + 1)) {
    const char* number = failures.data() + at + kBegin.size();
    uint16_t id = 0;
    if (std::from_chars(number, failures.data() + failures.size(), id).ec == std::errc())
      dialogs.push_back(id);
  }
  return dialogs;
}

// The user closes these dialogs.
void closeNext(const std::vector<uint16_t>& dialogs) {
  // One script for each entry, in the order in which the dialogs opened, repeated ones included.
  for (const uint16_t dialog : dialogs)
    DialogScript(dialog)
        .step("close",
              [](CDialog& open) {
                open.SendMessage(WM_CLOSE);
                return true;
              })
        .queue();
}

// What is stored, whether that is new, and what can be undone.
std::string stateOf(const TestReport& report) {
  // One text holds all three, so a single comparison also notices a call that edits and then
  // restores the design, if it leaves the modified mark or another undo name behind.
  std::string undo;
  static_cast<void>(report.document().GetUndoName(undo));
  return report.save() + (report.document().IsModified() ? "modified " : "") + undo;
}

// Subreports are documents with marks of their own, so they are treated first. The mark is cleared
// last, after anything that the steps before it may have set.
void asAfterSaving(RDReportDocument& document) {
  for (int32_t i = 0; i < document.GetSubreportCount(); ++i) asAfterSaving(*document.GetSubreport(i));
  document.SetSaveDataWithReport(false);  // else whoever asks the server for its query has new data to save
  document.SetModified(false);
}

// How it ends when a program deletes all objects that it can reach.
std::set<HRESULT> deleteAllObjects(const ModelWalk& walk) {
  // Objects that are no sections add nothing to the result. For a section, S_OK is in the set if
  // at least one deletion went through, and the status that stopped it is there too.
  std::set<HRESULT> ends;
  for (const ReachedObject& reached : walk.objects()) {
    const auto section = reached.object.as<ISection>();
    // Object 1 is deleted again and again, as the next one moves up to its place, until a call
    // returns something other than S_OK.
    HRESULT end = section ? S_OK : S_FALSE;
    while (end == S_OK) ends.insert(end = section->DeleteObject(Variant(1)));
  }
  return ends;
}

// The inserted texts give the document something to undo, so stateOf can notice when a call
// changes the undo name. The slots were made before, so the new texts are not among them. It
// returns a pointer because a HostedDesign can be neither copied nor moved.
std::unique_ptr<HostedDesign> designWithHistory() {
  auto design = std::make_unique<HostedDesign>();
  for (const DesignerSlot& slot : design->slots)
    if (slot.name() == "IDSection.insertTextObject") REQUIRE(slot.call({}) == S_OK);
  return design;
}

}  // namespace

TEST_CASE("Members for design hosts refuse null pointers, foreign and gone objects, and dead handles") {
  const HostedDesign own, foreign, gone;
  // Reading the failures also clears them, so this drops what building the designs has left.
  static_cast<void>(DialogScript::failures());
  // Its walk was made before, so it still holds the objects, but their report is gone.
  gone.report.document().DiscardContents();
  const std::string before = own.report.save();
  for (const DesignerSlot& slot : own.slots) {
    CAPTURE(described(slot));
    // All else that is passed is valid here, so that the missing place for results is the one
    // reason to refuse. The next check does the same for handles.
    if (slot.hasResults()) CHECK(slot.call({.objects = &own.walk, .results = false}) == E_POINTER);
    if (slot.takesHandle()) CHECK(slot.call({.objects = &own.walk, .handle = kNoHandle}) == E_INVALIDARG);
    if (!slot.takesObjects()) continue;
    CHECK(slot.call({.objects = &foreign.walk}) == E_INVALIDARG);
    CHECK(slot.call({.objects = &gone.walk}) == E_INVALIDARG);
    // Without an object the members differ in how they refuse, so any failure will do.
    if (!kObjectMayLack.contains(slot.name())) CHECK(failed(slot.call({})));
  }
  // The many refused calls together must have left no trace in what is stored.
  CHECK(own.report.save() == before);
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("Design hosts edit nothing while the report is printed, nor when it is gone") {
  const HostedDesign own;
  const std::string before = own.report.save();
  // Until EndPrintFormatting, the document counts as being printed.
  own.report.document().BeginPrintFormatting();
  for (const DesignerSlot& slot : own.slots) {
    CAPTURE(described(slot));
    // This works both ways: an edit that is let through fails, and so does a question that is
    // denied. A question may still end with another error, for instance because its handle is 0.
    CHECK((slot.call({.objects = &own.walk}) == E_ACCESSDENIED) == !onlyAsks(slot));
  }
  own.report.document().EndPrintFormatting();
  CHECK(own.report.save() == before);
  static_cast<void>(DialogScript::failures());  // Some that only ask have dialogs.

  own.report.document().DiscardContents();
  for (const DesignerSlot& slot : own.slots) {
    CAPTURE(described(slot));
    // The places for results are passed, so E_POINTER can only stand for the missing report.
    CHECK(slot.call({}) == E_POINTER);
  }
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("A design host's user who cancels a dialog changes nothing") {
  CWnd window;
  window.Create(nullptr, {0, 0, 600, 300}, 0);
  const auto parent = int32_t(window.handle());
  std::unique_ptr<HostedDesign> design;
  static_cast<void>(DialogScript::failures());
  // There is no design before the first round, so 1 lets the loop start. The condition is tested
  // again after each round, then with the true number of slots. An index means the same member in
  // a new design, since all are built alike.
  for (size_t i = 0; i < (design ? design->slots.size() : 1); ++i) {
    if (!design) design = designWithHistory();
    const DesignerSlot& slot = design->slots[i];
    CAPTURE(described(slot));
    const PassedArguments whole{.objects = &design->walk, .handle = parent};
    // Members of a text object such as handleMouseMove belong to an edit in progress. It has to
    // begin before the state is taken, or its start would look like a change.
    if (slot.type == &IDTextObject::type)
      static_cast<void>(static_cast<IDTextObject*>(slot.face.get())->startEditing(parent, 0, 0, 400, 200));
    // With the mark cleared, any edit by the call shows up as "modified ".
    asAfterSaving(design->report.document());
    const std::string before = stateOf(design->report);
    auto isUnchanged = [&] {
      return stateOf(design->report) == before;
    };

    // The first call has no script, so the dialogs that it opens are named among the failures.
    const HRESULT status = slot.call(whole);
    const std::string asked = DialogScript::failures();
    if (!asked.empty() && slot.name() != "IDReport.verifyDatabase") {  // That one only tells how it went.
      CHECK(status == S_OK);  // Nobody answered, which counts as a cancel.
      CHECK(isUnchanged());
    }
    // A prompt for parameters that was cancelled is not shown again.
    const auto dialogs = slot.name() == "IDReport.showSQLQuery" ? std::vector<uint16_t>() : dialogsIn(asked);
    // Now the user closes exactly those dialogs. No further one may open, and the call still
    // succeeds without a change.
    if (!dialogs.empty()) {
      closeNext(dialogs);
      CHECK(slot.call(whole) == S_OK);
      CHECK(dialogsIn(DialogScript::failures()).empty());
      CHECK(isUnchanged());
    }
    if (asked.find("Warning:") != asked.npos) {  // An expert follows.
      // The warning is answered with yes this time, so the expert opens. No script waits for it,
      // and so it must turn up among the failures.
      DialogScript::answer("Warning:", IDYES);
      CHECK(slot.call(whole) == S_OK);
      CHECK_FALSE(dialogsIn(DialogScript::failures()).empty());
      CHECK(isUnchanged());
    }
    // A member that edits without asking has spoilt the design for the others. The slot refers to
    // the old design and must not be used after this.
    if (!isUnchanged()) design = designWithHistory();
  }
}

TEST_CASE("No program deletes what a design host's dialog edits") {
  const HostedDesign design;
  static_cast<void>(DialogScript::failures());
  for (const DesignerSlot& slot : design.slots) {
    CAPTURE(described(slot));
    if (onlyAsks(slot)) continue;
    const PassedArguments whole{.objects = &design.walk};
    // The first call serves to learn which dialog the member opens; members without one are passed
    // over.
    static_cast<void>(slot.call(whole));
    const auto dialogs = dialogsIn(DialogScript::failures());
    // A prompt for parameters that was cancelled is not shown again.
    if (dialogs.empty() || slot.name() == "IDReport.showSQLQuery") continue;
    // The script fills this while the dialog is open. If the dialog does not come again, the set
    // stays empty and the check for E_ACCESSDENIED fails.
    std::set<HRESULT> ends;
    DialogScript(dialogs[0])
        .step("delete",
              [&](CDialog&) {
                ends = deleteAllObjects(design.walk);
                return true;
              })
        .press(IDOK)
        .queue();
    static_cast<void>(slot.call(whole));
    static_cast<void>(DialogScript::failures());  // Other dialogs may follow.
    // At least one section has to refuse because of the open dialog, and none may have let an
    // object go.
    CHECK(ends.contains(E_ACCESSDENIED));
    CHECK_FALSE(ends.contains(S_OK));
  }
}

TEST_CASE("Design hosts reach all interfaces that are declared for them") {
  const HostedDesign own;
  std::set<const Type*> reached;
  for (const DesignerSlot& slot : own.slots) reached.insert(slot.type);
  const TypeLibrary& library = *IDSection::type.library;
  for (const Type* type : std::span(library.types, library.count)) {
    CAPTURE(std::string(library.texts + type->name));
    // Only vtable types have to be reached, as slots are made from no others.
    CHECK((type->kind != TypeVtable || reached.contains(type)));
  }
  for (const ReachedObject& object : own.walk.objects()) {
    CAPTURE(object.path);
    // The library does not list this one.
    const auto field = object.object.as<IDFieldDefinition>();
    // An object has both faces of a field or neither.
    CHECK(bool(field) == bool(object.object.as<IFieldDefinition>()));
    if (field) CHECK(field->getFieldFullName(nullptr) == E_POINTER);

    const auto browsed = object.object.as<ICategorizeProperties>();
    // Sections and report objects are what a property browser shows, and no other object may offer
    // categories.
    const bool isShown = object.name() == "ISection" || object.object.as<IReportObject>();
    CHECK(bool(browsed) == isShown);
    if (!browsed) continue;
    CHECK(browsed->MapPropertyToCategory(0, nullptr) == E_POINTER);
    CHECK(browsed->GetCategoryName(0, 0, nullptr) == E_POINTER);
  }
}

TEST_CASE("Property browsers show a section's properties under standard headings") {
  // A property that is missing here is expected under Misc, so a new one needs an entry only if it
  // belongs elsewhere.
  const std::map<std::string, int32_t> kCategories = {
      {"Height", PROPCAT_Position},          {"BackColor", PROPCAT_Appearance},
      {"Suppress", PROPCAT_Behavior},        {"KeepTogether", PROPCAT_Behavior},
      {"NewPageBefore", PROPCAT_Behavior},   {"NewPageAfter", PROPCAT_Behavior},
      {"UnderlaySection", PROPCAT_Behavior}, {"ResetPageNumberAfter", PROPCAT_Behavior},
      {"SuppressIfBlank", PROPCAT_Behavior}, {"PrintAtBottomOfPage", PROPCAT_Behavior},
  };
  const TestReport report;
  const ModelWalk walk(report.details().GetIDispatch(false), "Section");
  // The walk starts at the section, which is therefore its first object.
  const ReachedObject& section = walk.objects()[0];
  const auto browsed = section.object.as<ICategorizeProperties>();
  REQUIRE(browsed);
  for (const Member& member : section.members()) {
    const std::string name = section.type->library->texts + member.name;
    CAPTURE(name);
    int32_t category = 0;
    Bstr heading;
    CHECK(browsed->MapPropertyToCategory(member.id, &category) == S_OK);
    CHECK(category == (kCategories.contains(name) ? kCategories.at(name) : int32_t(PROPCAT_Misc)));
    CHECK(browsed->GetCategoryName(category, 0, heading.out()) == S_OK);
    CHECK(heading.text() == "");
  }
}
