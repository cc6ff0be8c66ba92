/*
 * Compares the object list that a client sees with the section's own: the same count, the same
 * object by position or name, and one status for whatever matches nothing.
 */
#include "automation/objects/report_objects.h"
#include "shown_objects.h"

using namespace vr;

TEST_CASE("A section lists its objects, by position and by name") {
  ShownText shown("a");
  RDSection& section = shown.report.details();
  const Kept<CMReportObjects> made = makeKept<CMReportObjects>(section);
  const NamedClient objects(*made);
  const int32_t count = objects("Count").lVal;
  REQUIRE(count == section.GetObjects().GetSize());
  CHECK(shown.client.put("Name", "Caption") == S_OK);
  // Positions count from 1, so `count` is the last object, here the text that ShownText has
  // inserted.
  CHECK(NamedClient(objects("Item", {count})).get() == shown.client.get());
  CHECK(NamedClient(objects("Item", {"CAPTION"})).get() == shown.client.get());
  CHECK(NamedClient(NamedClient(objects("Parent"))("ReportObjects"))("Count").lVal == count);
  // 0 and count + 1 lie just outside the range, "Title" names no object, and 1.5 is no whole
  // position.
  for (const Variant& which : {Variant(0), Variant(count + 1), Variant("Title"), Variant(1.5)})
    CHECK(objects.call("Item", {which}) == DISP_E_BADINDEX);
}
