// Sections and objects as named members of their report.
#include <doctest/doctest.h>

#include "design.h"
#include "platform/system/locale.h"

using namespace vr;

namespace {

// Gives 0 when the name is not found, so the checks can treat 0 as no id.
int32_t idOf(RDReportDocument& report, const std::string& name) {
  int32_t id = 0;
  return report.GetDispatchIdOfName(name, id) == S_OK ? id : 0;
}

}  // namespace

TEST_CASE("Members are found by name and by id, also within subreports") {
  Design report;
  RDSubreportObject& subreport = report.addLinkedSubreport();
  RDSection& inside = *subreport.GetSubreportDefinition()->GetSections()[0];
  RDReportDocument& document = report.document();
  // A member inside a subreport is asked for by the name of the subreport object, an underscore
  // and its own name in capitals.
  const struct {
    std::string name;
    QMNamedObjectWithProxy* member;
  } kMembers[] = {
      {report.details().GetName(), &report.details()},
      {subreport.GetName(), &subreport},
      {subreport.GetName() + "_" + toUpper(inside.GetName()), &inside},
  };
  for (auto& row : kMembers) {
    CAPTURE(row.name);
    const int32_t id = idOf(document, row.name);
    CHECK(id == row.member->dispatchId);
    CHECK(document.FindMember(id) == row.member);
    // Asking again has to give the same id, as a caller may keep it.
    CHECK(idOf(document, row.name) == id);
  }
  CHECK(!idOf(document, "Nobody"));
  CHECK(!idOf(document, subreport.GetName() + "_Nobody"));
  // The main report finds members of its subreport, but the subreport does not find those of the
  // main report.
  CHECK(subreport.GetSubreportDocument()->FindMember(report.details().dispatchId) == nullptr);

  const std::unique_ptr<TestReport> reread = report.reread();
  CHECK(idOf(reread->document(), report.details().GetName()) == report.details().dispatchId);
}

TEST_CASE("An id that came with a copy gives way to that of the original") {
  Design report;
  RDFieldObject& original = report.addField(report.field("Orders.Amount"));
  RDFieldObject& copy = report.addField(report.field("Orders.Amount"));
  // Now both objects claim one id. The copy is asked for first below, so being asked first does
  // not win it the id.
  copy.dispatchId = idOf(report.document(), original.GetName());
  const int32_t kept = original.dispatchId;
  CHECK(idOf(report.document(), copy.GetName()) != kept);
  CHECK(idOf(report.document(), original.GetName()) == kept);
  // The id is read from the copy again, as it was changed by the lookup of its name.
  CHECK(report.document().FindMember(copy.dispatchId) == &copy);
}

TEST_CASE("An id that was given out stays, though a member from another report brings the same") {
  Design report;
  RDFieldObject& foreign = report.addField(report.field("Orders.Amount"));
  RDFieldObject& asked = report.addField(report.field("Orders.Amount"));
  // If ids are handed out in a running count, this is the number that comes next, so it collides
  // with the one the other object is about to get. That one is asked for first and keeps it.
  foreign.dispatchId = idOf(report.document(), report.details().GetName()) + 1;
  const int32_t given = idOf(report.document(), asked.GetName());
  CHECK(idOf(report.document(), foreign.GetName()) != given);
  CHECK(report.document().FindMember(given) == &asked);
}
