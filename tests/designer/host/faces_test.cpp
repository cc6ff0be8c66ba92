// The interfaces by which a design host edits a report: who has which.
#include "designer/host/design.h"
#include "model/IDArea.h"
#include "model/IDDatabaseFieldDefinition.h"
#include "model/IDFieldDefinition.h"
#include "model/IDFieldObject.h"
#include "model/IDFormulaFieldDefinition.h"
#include "model/IDReport.h"
#include "model/IDReportObject.h"
#include "model/IDSection.h"
#include "model/IDTextObject.h"
#include "report/bands/areas.h"
#include "report/bands/layout_edits.h"
#include "report/bands/section.h"
#include "report/fields/formula_field.h"
#include "report/objects/field_object.h"
#include "report/text/text_object.h"
#include "support/test_report.h"

using namespace vr;

namespace {

// Pins down which design interfaces each kind of report object grants through QueryInterface. One
// overload of answered asks a COM object for nine interfaces and joins the labels of those it
// gets; the other starts from a model object and goes through its dispatch interface. The test
// puts objects into a small report and compares whole strings, so a missing interface fails as
// surely as one too many.
std::string answered(const ComPtr<IUnknown>& object) {
  // The order of this table is the order of the labels in the result, and each label ends in a
  // blank, which the expected strings have to contain too.
  constexpr std::pair<const char*, GUID> kInterfaces[] = {{"report ", IDReport::iid},
                                                          {"area ", IDArea::iid},
                                                          {"section ", IDSection::iid},
                                                          {"object ", IDReportObject::iid},
                                                          {"fieldObject ", IDFieldObject::iid},
                                                          {"text ", IDTextObject::iid},
                                                          {"field ", IDFieldDefinition::iid},
                                                          {"column ", IDDatabaseFieldDefinition::iid},
                                                          {"formula ", IDFormulaFieldDefinition::iid}};
  std::string names;
  for (const auto& [name, iid] : kInterfaces) {
    ComPtr<IUnknown> face;
    if (failed(object->QueryInterface(iid, face.outVoid()))) continue;
    names += name;
    // COM identity: whichever interface one starts from, asking for IUnknown must lead to the same
    // pointer. A helper object with an IUnknown of its own would fail here.
    CHECK(face.as<IUnknown>().get() == object.as<IUnknown>().get());  // The same object answers.
  }
  return names;
}
std::string answered(QMObjectWithProxy& object) {
  return answered(ComPtr<IUnknown>(object.GetIDispatch(false)));
}

}  // namespace

TEST_CASE("Each object answers the interfaces that a design host needs of it") {
  TestReport report;
  auto place = [&](auto object) -> RDReportObject& {
    // The object is moved into the section, so the caller goes on with the returned reference and
    // not with its own pointer.
    return InsertObject(report.definition(), std::move(object), report.details(), {0, 0, 1000, 200});
  };
  RDFieldDefinition& amount = report.field("Orders.Amount");
  ComPtr<IUnknown> document;
  REQUIRE(report.document().ExternalQueryInterface(IUnknown::iid, document.outVoid()) == S_OK);
  CHECK(answered(document) == "report ");
  CHECK(answered(*report.details().GetArea()) == "area ");
  CHECK(answered(report.details()) == "section ");
  CHECK(answered(place(std::make_unique<RDFieldObject>(&report.details(), &amount, nullptr))) ==
        "object fieldObject ");
  CHECK(answered(place(RDTextObject::CreateWithText(&report.details(), "Sales", nullptr))) == "object text ");
  // A database field and a formula share the general field interface and differ in the second one,
  // by which a host can tell them apart.
  CHECK(answered(amount) == "field column ");
  CHECK(answered(report.addFormula("Net", "1")) == "field formula ");
}
