// What a host hears of the changes that clients make, and reads in the notices.
#include "client/Application.h"
#include "client/Report.h"
#include "host.h"
#include "model/IArea.h"
#include "model/IAreaChangeNotice.h"
#include "model/IFieldDefinition.h"
#include "model/IFieldDefinitionNotice.h"
#include "model/IFieldDefinitionNotice2.h"
#include "model/IFieldObject.h"
#include "model/IFieldObjectNotice.h"
#include "model/IFormulaFieldDefinition.h"
#include "model/IFormulaTextNotice.h"
#include "model/IGroupRemovalNotice.h"
#include "model/IObjectChangeEvent.h"
#include "model/IObjectFormatNotice.h"
#include "model/IObjectRectNotice.h"
#include "model/IObjectSectionNotice.h"
#include "model/IRenameNotice.h"
#include "model/IReport.h"
#include "model/IReportObject.h"
#include "model/IReportObjectNotice.h"
#include "model/ISQLExpressionFieldDefinition.h"
#include "model/ISQLExpressionFieldNotice.h"
#include "model/ISavedDataDiscardedNotice.h"
#include "model/ISection.h"
#include "model/ISectionChangeNotice.h"
#include "model/ISectionIndexNotice.h"
#include "model/ITextObject.h"
#include "model/ITextObjectNotice.h"
#include "support/client.h"
#include "support/folder.h"
#include "support/full_report.h"
#include "support/hosted_report.h"

using namespace vr;

namespace {

// ---- A notice as text: what its getters answer, of objects their names

std::string shown(std::integral auto number) {
  return std::to_string(number);
}
// Takes over the text that a getter handed out, so that it is freed here. Being no template, it is
// preferred to the overload for object pointers. The quotes keep an empty text visible.
std::string shown(BSTR text) {
  Bstr owned;
  *owned.out() = text;
  return "'" + owned.text() + "'";
}
// Adopts the reference that the getter returned instead of adding another. A null pointer, or an
// object without IDispatch, reads "none"; one without a textual Name reads "object", as the report
// does in "1038 object".
template <class I>
std::string shown(I* object) {
  const ComPtr<I> owned = ComPtr<I>::adopt(object);
  const ComPtr<IDispatch> named = owned ? owned.template as<IDispatch>() : ComPtr<IDispatch>();
  if (!named) return "none";
  const Variant name = NamedClient(named.get())("Name");
  return name.vt == VT_BSTR ? name.text() : "object";
}

template <class I, class... Out>
std::string read(IUnknown* notice, HRESULT (I::*... getters)(Out*)) {
  const ComPtr<I> face = ComPtr<IUnknown>(notice).as<I>();
  if (!face) return {};
  std::string text;
  // Each getter gets a fresh, zeroed place for its answer. The fold over the comma below runs from
  // left to right, so the answers stand in the order of the getters.
  const auto add = [&](auto getter, auto out) {
    CHECK((face.get()->*getter)(nullptr) == E_POINTER);
    REQUIRE((face.get()->*getter)(&out) == S_OK);
    text += " " + shown(out);
  };
  (add(getters, Out{}), ...);
  return text;
}

// Tries the interfaces in turn and keeps the first that yields a text. Where a notice offers
// several of them, the one listed earlier decides what is shown, so the order of these lines is
// part of what the table below expects.
std::string read(IUnknown* notice) {
  std::string text;
  const auto first = [&](auto... getters) {
    if (text.empty()) text = read(notice, getters...);
  };
  first(&ISectionChangeNotice::GetSection, &ISectionChangeNotice::GetPreviousHeight);
  first(&ISectionIndexNotice::GetSection, &ISectionIndexNotice::GetValue);
  first(&IAreaChangeNotice::GetArea);
  first(&IGroupRemovalNotice::GetHeaderArea, &IGroupRemovalNotice::GetFooterArea,
        &IGroupRemovalNotice::GetGroupNumber);
  first(&IRenameNotice::GetChangedObject, &IRenameNotice::GetOldName);
  first(&IObjectSectionNotice::GetReportObject, &IObjectSectionNotice::GetSection);
  first(&IObjectRectNotice::GetReportObject, &IObjectRectNotice::GetSection);
  first(&IObjectChangeEvent::GetReportObject);
  first(&IReportObjectNotice::GetReportObject);
  first(&IObjectFormatNotice::GetReportObject, &IObjectFormatNotice::GetVariableLook);
  first(&ITextObjectNotice::GetTextObject);
  first(&IFieldObjectNotice::GetFieldObject);
  first(&IFormulaTextNotice::GetField, &IFormulaTextNotice::GetOldText);
  first(&ISQLExpressionFieldNotice::GetField, &ISQLExpressionFieldNotice::GetOldText);
  first(&IFieldDefinitionNotice::GetField);
  first(&IFieldDefinitionNotice2::GetField);
  first(&ISavedDataDiscardedNotice::GetReport);
  // Begins with a blank like the answers of the getters, since the caller puts it right behind the
  // code.
  return text.empty() ? " unknown" : text;
}

}  // namespace

TEST_CASE("A host reads the notices of all that clients change") {
  const TestFolder folder;
  {
    // The block ends the first report before the saved file is opened through the client's
    // classes.
    TestReport report;
    fillReport(report);
    must(report.document().SaveToFile(folder / "full.rpt", true, FileFormat::Current));
  }
  client::Report report = client::Application::create().OpenReport(folder / "full.rpt");
  RDReportDocument& document = documentOf(report.get());
  std::string heard;
  Host host{document};
  host.hear = [&](int32_t code, IUnknown* notice) {
    // Notices are joined in the order in which they come, each as its code and then its answers. A
    // change without a notice leaves the code alone, such as "1027".
    heard += (heard.empty() ? "" : ", ") + std::to_string(code) + (notice ? read(notice) : "");
  };
  // Reaches an element the way a script does: the list by its name, then Item with a number or a
  // name.
  const auto object = [&](const char* list, const Variant& index) {
    return NamedClient(NamedClient(NamedClient(report.get())(list))("Item", {index}));
  };
  {
    // The table refers to these handles without copying them, so they must live as long as it
    // does. The inner block releases them all before the report itself is let go.
    const NamedClient whole(report.get()), sections(object("Areas", "D")("Sections")),
        details = object("Sections", "D"), header = object("Areas", "GH1");
    // Adding these three is heard as well, but the loop clears it before the first change. They
    // are the first three objects of the section, so the box added later is number 4.
    const NamedClient amount(details("AddFieldObject", {"{Orders.Amount}", 0, 0}));
    const NamedClient caption(details("AddTextObject", {"Caption", 0, 300}));
    const NamedClient inner(details("AddSubreportObject", {"Inner", 0, 600}));
    const NamedClient formula = object("FormulaFields", 1), parameter = object("ParameterFields", 1),
                      expression = object("SQLExpressionFields", 1);
    // A member that ends in "=" is a property to set; any other is a method. The rows run in order
    // on one report and build on each other: once the second has renamed Section5 to Rows, later
    // rows expect the new name, and Field1 is called Sum after its own renaming.
    const struct {
      const NamedClient& object;
      const char* member;
      std::vector<Variant> arguments;
      const char* told;
    } kChanges[] = {
        {details, "Height=", {3000}, "1000 Section5 1360"},
        {details, "Name=", {"Rows"}, "2000 Rows 'Section5'"},
        {details, "Name=", {"ROWS"}, ""},  // It stays as it is written.
        {details, "NewPageAfter=", {true}, "1028 Rows 0"},
        {details, "Suppress=", {true}, "1068 {#So far}, 1068 PageNumber, 1028 Rows 1"},
        {details, "AddBoxObject", {0, 0, 500, 500}, "1001 Box1 Rows"},
        {details, "DeleteObject", {4}, "1002 Box1"},
        {details,
         "AddFieldObject",
         {"{Orders.Quantity}", 0, 900},
         "1067 {Orders.Quantity}, 1001 Field2 Rows"},
        {header, "HideForDrillDown=", {true}, "1031 Area7"},
        {header, "Suppress=", {true}, "1049 Section6 1"},
        {amount, "Left=", {60}, "1003 Field1 Rows"},
        {amount, "Name=", {"Sum"}, "2000 Sum 'Field1'"},
        {amount, "Suppress=", {true}, "1021 Sum 0"},
        {amount, "DecimalPlaces=", {4}, "1018 Sum"},
        {amount, "TextColor=", {255}, "1020 Sum"},
        {amount, "BorderColor=", {255}, "1003 Sum Rows"},
        {caption, "SetText", {"Title"}, "1025 Text1"},
        {caption, "TextColor=", {255}, "1025 Text1"},
        {inner, "SubreportName=", {"Within"}, "2002 Subreport1 'Inner'"},
        {inner, "SubreportName=", {"Within"}, ""},
        {formula,
         "Text=",
         {"1"},
         "1068 {Orders.Discount}, 1012 {@Net} '{Orders.Amount} * (1 - {Orders.Discount})'"},
        {parameter, "AddCurrentValue", {5}, "1014"},
        {expression, "Text=", {"Name"}, "1062 {%Upper} 'UPPER(Name)'"},
        {whole, "DiscardSavedData", {}, "1038 object"},
        {whole, "DeleteGroup", {3}, "1030 Area11 Area12 2, 1068 {Orders.Date}, 1068 GroupName (), 1027"},
        {sections, "Add", {}, "1028"},
        {sections, "Delete", {2}, "1029 Section5 1, 1028 Rows 0"},
    };
    for (auto& change : kChanges) {
      CAPTURE(std::string(change.member));
      // Drops what the preparations or the row before have told, so that each row is compared with
      // its own notices only.
      heard.clear();
      const std::string name = change.member;
      const auto& a = change.arguments;
      // "Height=" with 3000 becomes put("Height", 3000). Methods are told apart by the number of
      // their arguments, as each call spells out its list. The rows use none, one, three or four;
      // another number needs a branch of its own.
      const HRESULT status = name.ends_with('=')
                                 ? change.object.put(name.substr(0, name.size() - 1).c_str(), a[0])
                             : a.size() == 4 ? change.object.call(change.member, {a[0], a[1], a[2], a[3]})
                             : a.size() == 3 ? change.object.call(change.member, {a[0], a[1], a[2]})
                             : a.size() == 1 ? change.object.call(change.member, {a[0]})
                                             : change.object.call(change.member);
      CHECK(status == S_OK);
      // Compares the whole text, so a notice too many or in another order fails too. The rows that
      // expect "" show that setting a name again tells nothing, even in other letter case for a
      // section.
      CHECK(heard == change.told);
    }
  }
  report = {};  // before its host
}
