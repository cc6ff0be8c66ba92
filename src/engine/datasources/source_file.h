// What a data source keeps in the report's file. The number behind a name is its size in bytes.
//
//   54   43 { base part 66, layout 11 x 2, records that passed 4, 0 2, date and time of the data 4 each,
//             has records 2, all are read 2, has totals 2, stream of the constants 4,
//             with totals: their stream 4, 1281 2;  index is complete 2, has variables 2,
//             start and length 4 each of: the totals, the constants;
//             where the report selects records that these lack, or will on another day: the selection by
//             which they were read, as whether it compares letter case 2, the count of its texts 4, and these;
//             where they were read for other groups that discard the others: the count of those 4, and for
//             each the count of its conditions 4, and these }
//   its parameters   its saved records, or the parameters of the data source whose records it shows
//   [variables]   its view   47
//
// Records of older reports end before the places; there each of the two has its stream to itself.
//
//   ConstantRecordsStream   what is known before any record: the formulas, the record, and if it has memos,
//                           the length 4 and the bytes of each
//   TotallerStream          see engine/totals/spill
#pragma once
#include "engine/analysis/group_members.h"
#include "engine/analysis/layout_numbers.h"
#include "engine/analysis/reading_selection.h"
#include "framework/base/date.h"
#include "report/saved/stored_piece.h"

namespace vr {

class DSDataSourceAnalysis;
class DSRecordStore;
class QMArchive;
class RDFormattedReport;
class SRSavedRecords;
enum class SourceKind : uint16_t;

// The values of record 43.
struct SourceState : LayoutNumbers {
  static constexpr uint16_t kTotalsVersion = 1281;

  uint32_t passed = 0;
  int32_t dataDate = kNoDate, dataTime = kNoTime;
  bool holdsRecords = false, formulasComplete = false, hasTotals = false, indexComplete = false,
       hasVariables = false;
  PiecePlace constants{.isPrivate = true}, totals{.isPrivate = true};  // until their places are read
  uint16_t totalsVersion = kTotalsVersion;
  std::optional<ReadingSelection> readBy;
  std::shared_ptr<GroupMembers> readFor;
};

struct SourceFile {
  explicit SourceFile(DSDataSourceBase& source)
      : constants(source, "ConstantRecordsStream"), totals(source, "TotallerStream") {}

  ErrorCode SaveConstants(SaveScope&, const LayoutNumbers&, const DSRecordStore&, PiecePlace& saved);
  ErrorCode LoadConstants(const LayoutNumbers&, DSRecordStore&) const;

  StoredPiece constants, totals;
};

// Loaded records that are missing, or laid out otherwise than their data source says, are damaged.
ErrorCode CheckShape(const SRSavedRecords*, const LayoutNumbers&);

// Make and read the data sources of a file, for kEngineDataSources.
ErrorCode createSourceToLoad(SourceKind, RDFormattedReport&, std::unique_ptr<DSDataSourceBase>&);
ErrorCode readArchivedSource(QMArchive&, RDFormattedReport&, DSDataSourceAnalysis&,
                             std::unique_ptr<DSDataSourceBase>&);

}  // namespace vr
