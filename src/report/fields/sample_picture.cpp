/*
 * Browses at most 100 values of a blob column for the first that is a supported picture, and gives
 * null for other fields or if there is none.
 */
#include "report/fields/sample_picture.h"

#include "database/definition/database_definition.h"
#include "framework/picture/block_picture.h"
#include "report/definition/report_definition.h"
#include "report/fields/database_field.h"

namespace vr {
namespace {

constexpr uint32_t kMostSampleRecords = 100;

}  // namespace

Block GetSamplePicture(RDReportDefinition& report, RDFieldDefinition& field) {
  auto* column = dynamic_cast<RDDatabaseFieldDefinition*>(&field);
  if (!column || !column->IsBlob()) return nullptr;
  const FieldReference held(nullptr, column, CountedAs::Hold);  // gives it a handle
  Block picture;
  // A failure of the browsing is dropped on purpose: a picture found before it still counts.
  static_cast<void>(report.GetDatabaseDefinition().BrowseValues(
      column->GetFieldHandle(), kMostSampleRecords, [&](const ValueBytes& value) {
        const std::string_view bytes(static_cast<const char*>(value.data()), value.size());
        if (Block sample = makeBlock(bytes); IsSupportedPicture(sample)) picture = std::move(sample);
        // False once a picture is found, so that browsing goes no further.
        return !picture;
      }));
  return picture;
}

}  // namespace vr
