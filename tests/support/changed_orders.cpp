/*
 * Makes one small report and tries damaged copies of it. The constructor saves the report, keeps
 * the file's bytes, then enriches the opened document and keeps its records in unmasked form. Each
 * print() writes the file afresh, puts the changed records in place of its contents, and opens and
 * prints the result. The outcome is the last stage that was reached.
 */
#include "support/changed_orders.h"

#include "platform/window/script.h"
#include "report/bands/layout_edits.h"
#include "report/definition/sort_field.h"
#include "report/document/document_streams.h"
#include "report/document/report_template.h"
#include "report/fields/running_total.h"
#include "report/objects/drawing_object.h"
#include "report/objects/field_object.h"
#include "report/objects/object_format.h"
#include "support/damaged_report.h"
#include "support/orders_database.h"
#include "support/orders_report.h"
#include "support/test_report.h"

namespace vr {
namespace {

constexpr uint16_t kMostCopiesOfDetails = 3;  // More are no damage, and only take time.

// Returns the path, so that the call can stand where the path of the database is wanted.
std::string fewOrders(const std::string& path) {
  constexpr int kOrders = 31;  // They are of two customers.
  SqliteDatabase database(path);
  generateOrders(database, kOrders);
  database.execute("DELETE FROM orders WHERE id > 8");
  return path;
}

// Adds some of what the demo's report does not store: a field that grows, a running total, a box across
// sections, a guideline and a sort of groups.
void enrich(RDReportDefinition& report) {
  RDFieldManager& fields = report.GetFieldManager();
  RDSection& details = *report.GetSection(AreaKind::Detail);
  RDReportObject& product = *details.GetObjects()[2];
  // The format is edited as a copy and has no effect until it is set again.
  RDReportObjectFormat format = *product.GetObjectFormat();
  format.edit().canGrow = true;
  must(product.SetObjectFormat(format));

  RDFieldDefinition* amount = nullptr;
  must(fields.FindFieldByName("@Amount", amount));
  // This condition says when the total starts again, at a change of group 1. The default one
  // beside it says when to add.
  auto reset = makeRef<RDRunningTotalCondition>(vrRTEvalOnChangeOfGroup);
  reset->SetGroupNumber(1);
  RDRunningTotalFieldDefinition* total = nullptr;
  must(fields.GetRunningTotalField({amount}, "So far", makeRef<RDRunningTotalCondition>(), reset, total));
  RDSection& pageFooter = *report.GetPageAreaPair()->GetFooterArea().GetSections()[0];
  InsertObject(report, std::make_unique<RDFieldObject>(&pageFooter, total, product.GetFont()), pageFooter,
               {0, 140, 2000, 380});

  RDGroupAreaPair& customer = *report.GetGroupAreaPair(1);
  RDSection& header = *customer.GetHeaderArea().GetSections()[0];
  // The box begins in the header of group 1 and ends in the footer of the same group, so it spans
  // all that prints between them. It belongs to the header, where it begins.
  const DrawingSpan span{&header, {50, 50}, customer.GetFooterArea().GetSections()[0], {10350, 340}};
  header.AddObject(std::make_unique<RDBoxObject>(span, DrawingPen{}, kNoColour));
  header.AddGuideline(300, false);

  // The groups are sorted by their sum of amounts, the greatest first, so the summary field has to
  // exist before the sort can refer to it.
  RDSummaryFieldDefinition* sum = nullptr;
  must(fields.GetGroupSummaryField(&customer, {amount, vrSTSum}, sum));
  report.SetGroupSortField(0, std::make_unique<RDSortField>(sum, vrDescendingOrder));
}

// Readers take records in any form. In this one, few of the bytes belong to headers.
std::string unmaskedRecords(RDReportDocument& document) {
  QMMemFile file;
  QMTSLVStream stream(&file, kContentsVersion);
  stream.document = &document;
  stream.PrefixStrings = true;
  must(document.SaveTSLV(stream));
  // Before the bytes are taken, so that nothing is left behind in the stream.
  must(stream.Flush());
  return file.GetBytes();
}

}  // namespace

ChangedOrders::ChangedOrders() {
  const std::string path = folder_ / "whole.rpt";
  saveOrdersReport({fewOrders(folder_ / "orders.db")}, path);
  // Read before the document is enriched, and the document is not saved again. The additions are
  // therefore only in records_, and reach a copy when print() replaces its contents.
  file_ = readFile(path);
  Kept<RDReportDocument> document = RDReportDocTemplate::GetInstance().CreateNewDocument();
  must(document->OpenDocumentFile(path, QMDoc::OpenToEdit));
  enrich(*document->GetReportDefinition());
  records_ = unmaskedRecords(*document);
}

ChangedOrders::Outcome ChangedOrders::print(std::span<const uint8_t> changes) {
  const std::string path = folder_ / "changed.rpt";
  // Written whole each time, so that changes of an earlier call do not add up.
  writeFile(path, file_);
  {
    // The block lets go of the storage, which is opened for exclusive use, before the report is
    // opened from the same path.
    ComPtr<IStorage> storage;
    // A failure here is one of the test's own preparation. It ends the process, since an exception
    // or an outcome could pass for a refused report.
    if (failed(StgOpenStorage(path, STGM_READWRITE | STGM_SHARE_EXCLUSIVE, storage))) abort();
    replaceStream(*storage, std::string(QMDoc::kContents), withChanges(records_, changes));
    if (failed(storage->Commit(STGC_DEFAULT))) abort();
  }

  DialogScript::answer("No box has this text", IDOK);  // With a script waiting, no message box waits.
  Outcome outcome = Outcome::Refused;
  // The outcome is moved on after each stage that succeeds: an exception while opening leaves
  // Refused, one while printing leaves NotPrinted. Exceptions other than runtime errors are not
  // caught and reach the caller.
  try {
    OpenReport report(path);
    outcome = Outcome::NotPrinted;
    uint16_t& copies = report.document().GetReportDefinition()->GetDetailArea()->copiesToPrint;
    // A changed byte may ask for thousands of copies: 5000 becomes 3, while 2 stays 2.
    copies = std::min(copies, kMostCopiesOfDetails);
    report.printTo(folder_ / "changed.pdf");
    outcome = Outcome::Printed;
  } catch (const std::runtime_error&) {
    // The outcome tells how far it came.
  }
  DialogScript::failures();
  return outcome;
}

}  // namespace vr
