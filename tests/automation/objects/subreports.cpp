/*
 * Puts names to a subreport through its client, checking each answer and the name that stays, and
 * then opens it as a report.
 */
#include "report/definition/change.h"
#include "report/objects/subreport_object.h"
#include "shown_objects.h"

using namespace vr;

TEST_CASE("A subreport has a name that no other has, and opens as a report") {
  const ShownObject<RDSubreportObject> shown([](TestReport& report) {
    // This other subreport is there only to hold the name "Lines", so that a put of it to the
    // shown one collides.
    addSubreport(report.document()).GetDocument()->SetReportName("Lines");
    RDReportDocument& own = *addSubreport(report.document()).GetDocument();
    return std::make_unique<RDSubreportObject>(&report.details(), arial(report), Color{},
                                               own.GetSubdocumentNumber());
  });
  // "lines" beside the taken "Lines" is accepted, so case tells these names apart. Its second put
  // shows that an object's own name is no collision.
  const struct {
    const char* name;
    HRESULT status;
    const char* after;
  } kPuts[] = {
      {"Notes", S_OK, "Notes"},
      {"Lines", automationStatus(error::invalidSubreportName), "Notes"},
      {"", automationStatus(error::invalidSubreportName), "Notes"},
      {"lines", S_OK, "lines"},
      {"lines", S_OK, "lines"},
  };
  for (auto& put : kPuts) {
    CAPTURE(std::string(put.name));
    CHECK(shown.client.put("SubreportName", put.name) == put.status);
    CHECK(shown.client("SubreportName").text() == put.after);
  }
  CHECK(shown.report.sent(ChangeSubreportName));
  // The opened object answers FormulaSyntax, a property of a report.
  CHECK(NamedClient(shown.client("OpenSubreport"))("FormulaSyntax").vt == VT_I4);
  CHECK(shown.client.call("ReimportSubreport") == automationStatus(error::subreportNotReimported));
}
