// Walks the records of a data source, and keeps three at hand: the previous, the current and the next one.
// Formulas and formats are evaluated for a reader. Made with makeRef.
//
// Levels: 0 is the report, 1 to n its groups from the outermost, n + 1 the details.
#pragma once
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "formula/variables/value_set.h"
#include "framework/base/pool.h"
#include "values/data_value.h"
#include "values/record_position.h"

namespace vr {

class DataSourceWatch;
class DSDataSourceBase;
class DSDataSourceParameters;
class DSDrillDownParameters;
class DSReadProgressListener;
class DSRecordStore;
class FontFamilyList;
class RDPromptingVarLinkObject;
class RDReportDefinition;
class RDSection;
class RecordCopy;
class SharedValueArray;
struct GroupPlace;
struct ValueDescription;

// How pages came to the first record of a group, behind its header: enough to read the group again as they
// do.
struct GroupStart : RefCounted {
  uint16_t level = 0;
  RecordPosition position;
  std::shared_ptr<const SharedValueArray> runningTotals;  // They have counted this record.
  Ref<FLVariableValueSet> variables;
  Ref<const GroupStart> around;  // that of an outer group
};

// From the first record of a group of this level, or of an outer one, a reader jumps to the last record of
// the group of this level. None: it reads every record.
using SkipLevel = std::optional<uint16_t>;

class DSRecordReader : public QMObject, public RefCounted, public Pooled<DSRecordReader> {
 public:
  static constexpr uint32_t kUnknownPageCount = 0xFFFFFFFF;

  explicit DSRecordReader(DSDataSourceBase&);  // The reader holds a use of the data source.
  // Stands on the given records, of which any may be null. The reader that a data source owns holds no use.
  DSRecordReader(DSDataSourceBase&, DSRecordStore* current, DSRecordStore* previous = nullptr,
                 DSRecordStore* next = nullptr, bool holdsUse = true);
  explicit DSRecordReader(RDReportDefinition&);  // Has no data source, and stands at no record.
  ~DSRecordReader() override;
  RDReportDefinition& GetReportDefinition() const { return report_; }
  DSDataSourceBase* GetDataSource() const;  // null once that is deleted

  // ---- Moving
  // Reads the position's records; RecordPosition{} is the first record. It does not count that record in the
  // running totals: MatchSharedValues does, which is due only at the first record of the report. The
  // variables of formulas become those given (see RestoreVariables), or stay with `keepVariables`.
  ErrorCode Open(const RecordPosition&, const FLVariableValueSet* variables = nullptr,
                 DSReadProgressListener* = nullptr, SkipLevel = {}, bool keepVariables = false);
  // ReadNext and ReadNextForPage count the new record in the running totals. Behind the last record,
  // IsEndOfData is true.
  ErrorCode ReadNext(DSReadProgressListener* = nullptr, SkipLevel = {});  // a record may ask for a skip too
  // Reuses the reader's record objects: a value that borrows a record's bytes is good for two steps.
  ErrorCode ReadNextForPage(DSReadProgressListener* = nullptr, SkipLevel = {});
  void GetPositionInfo(RecordPosition&) const;  // leaves the parts of missing records as they are

  // ---- The current record
  DSRecordStore* GetRecord(RecordSlot slot = RecordSlot::Current) const;
  virtual bool IsFirstRecord() const;
  virtual bool IsLastRecord() const;
  // A reader for what is computed for the previous or the next record. It answers for that record's neighbours,
  // for the running totals up to there, which the next one lacks, and for this page. Null if it is neither.
  Ref<DSRecordReader> AtNeighbour(DSRecordStore&);
  bool IsEndOfData() const;
  bool HasNoRecords() const;  // True if the whole report has no records.
  uint32_t GetRecordNumber() const;
  // The current record's place among the data source's own records; 0 without a record.
  uint32_t GetStoreValue() const;
  bool StartsGroup() const;         // Whether group headers are due before this record.
  uint16_t GetStartLevel() const;   // Headers are due from this level inwards.
  bool EndsGroup() const;           // Whether group footers are due after this record.
  uint16_t GetEndLevel() const;     // Footers are due outwards to this level.
  void MarkCurrentEndsAndStarts();  // For a report without records, whose headers and footers are due.
  SkipLevel GetSkipLevel() const;   // The level from which the record asks for its details to be skipped.
  // The skip level, or -1 if there is none.
  int16_t GetRecordLevel() const { return int16_t(GetSkipLevel().value_or(0xFFFF)); }
  bool inRepeatedGroupHeader = false;  // The page formatter sets this and the next.
  bool firstOnPage = true;             // A page's first record shows duplicates.

  // ---- Values; none for null. Also called GetCurrentValue, GetPreviousValuesWithFlags and so on.
  virtual ErrorCode GetValue(RDFieldDefinition&, RecordSlot, Ref<DSDataValue>&);
  // All values of a parameter; a range is two values and one byte of flags.
  ErrorCode GetValues(RDFieldDefinition&, RecordSlot, std::vector<Ref<DSDataValue>>&,
                      std::vector<uint8_t>& rangeFlags);
  struct NamedValue {
    std::string name;  // as formulas name the field
    Ref<DSDataValue> value;
  };
  // Gives a subreport's parameters what the links take from the current record, or from this report's own
  // parameters. Every failure is error::parameterValuesNotFound.
  ErrorCode GetLinkValues(const RDPromptingVarLinkObject&, DSDataSourceParameters& subreport);
  // Memos and blobs give no value.
  ErrorCode GetNamedValue(RDFieldDefinition&, RecordSlot, std::optional<NamedValue>&);
  ErrorCode IsSameAsPrevious(RDFieldDefinition&, bool& same);
  // For a VRSpecialVarType whose value is a text.
  ErrorCode GetFieldText(int32_t specialField, std::string&);
  // Stores the value into the record, by default the current one. Does nothing for a field that is not used.
  ErrorCode StoreFieldValue(RDFieldDefinition&, const void* bytesOrNull, DSRecordStore* = nullptr,
                            const ValueDescription* = nullptr);
  // Evaluates the section's formulas that keep state. Call it once for each time that the section is
  // formatted.
  ErrorCode EvaluateSectionFormulas(const RDSection&);
  // Copies what was stored in the current record. Answers null without a record.
  Ref<RecordCopy> SaveRecordCopy();
  void RestoreRecordCopy(const RecordCopy&);

  // ---- Special fields. The page's numbers hold for all records that the reader reads from then on.
  ErrorCode SetRecordNumber(uint32_t, DSRecordStore* = nullptr);
  ErrorCode SetGroupNumber(uint32_t, DSRecordStore* = nullptr);
  ErrorCode SetPageNumber(uint32_t);
  ErrorCode SetPageCounts(uint32_t total, uint32_t page);  // the total may be kUnknownPageCount

  // ---- Running totals, which most names call shared values: see DSDataSourceBase::CreateRunningTotals.
  // MatchSharedValues counts the current record, which changes the totals in place.
  const std::shared_ptr<SharedValueArray>& GetSharedValues() const { return runningTotals_; }
  void SetSharedValues(std::shared_ptr<SharedValueArray> totals) { runningTotals_ = std::move(totals); }
  ErrorCode MatchSharedValues();

  // ---- Groups. Where there is no such group: the record itself, and 0.
  uint32_t GetFirstRecordOfGroup(uint32_t record, uint16_t level) const;
  uint32_t GetLastRecordOfGroup(uint32_t record, uint16_t level) const;
  uint16_t GetGroupValue(uint16_t level) const;  // how deep the current record's group lies in its hierarchy
  // Describes a drill-down into a child of the current record's group of the level, or into that child's own
  // child in a series of a chart over both levels: DSDataSourceBase::FindRecordForValues.
  ErrorCode FindRecordForValues(uint16_t level, uint32_t child, std::optional<size_t> series,
                                std::unique_ptr<DSDrillDownParameters>&, GroupPath* = nullptr);

  // For what is evaluated while printing, and yet shows all of a group: see GroupStart.
  ErrorCode NoteGroupStart(uint16_t level);
  const GroupStart* FindGroupStart(uint16_t level, uint32_t firstRecord) const;  // null if nobody noted it
  Ref<const GroupStart> groupStarts;  // The innermost. Whoever opens a reader within groups hands them on.

  // ---- Of its data source
  virtual FLVariableValueSet* GetVariableValues();
  FLVariableValueSet* GetMainReportVariableValues();  // For a reader of a subreport.
  void* GetUserFunctionState();
  ErrorCode SetVariableValues(const FLVariableValueSet*);
  // Null restores them as they were when all records were read.
  ErrorCode RestoreVariables(const FLVariableValueSet*);
  ErrorCode EvaluateVariables(Ref<FLVariableValueSet>& newSet, FLValueSetKind);
  uint32_t MapRecordNumber(uint32_t) const;  // see DSDataSourceBase
  bool CheckCancel(bool force = false);
  bool IsStopRequested() const;
  bool AddChildSource(DSDataSourceBase&);  // true if its data source did not have that child

  // The fonts of the report's printer; null if that cannot be asked.
  const FontFamilyList* GetFontFamilyList();

 private:
  Ref<DSRecordStore> newRecord() const;
  ErrorCode read(DSRecordStore&, uint32_t number, DSReadProgressListener*, bool filter);
  ErrorCode readPosition(const RecordPosition&, DSReadProgressListener*, SkipLevel);
  ErrorCode advance(Ref<DSRecordStore> spare, DSReadProgressListener*, SkipLevel);
  ErrorCode readAhead(Ref<DSRecordStore> into, DSReadProgressListener*, SkipLevel);
  void settleGroupEnd();
  ErrorCode storeCounters();
  std::optional<GroupPlace> findGroup(uint32_t record, uint16_t level) const;

  ErrorCode findValue(RDFieldDefinition&, RecordSlot, Ref<DSDataValue>&);
  RDFieldDefinition* findSpecialField(int32_t type) const;
  Ref<DSDataValue>* pageValue(int32_t type);  // null for the special fields that lie in records
  ErrorCode storeSpecial(int32_t type, const void* bytes, DSRecordStore*, ErrorCode whenItFails);

  RDReportDefinition& report_;
  std::unique_ptr<DataSourceWatch> source_;
  Ref<DSRecordStore> previous_, current_, next_;
  uint32_t recordCounter_ = 0, groupCounter_ = 0;  // Both are those of the current record, from 0.
  Ref<DSDataValue> pageNumber_, pageCount_, pageNofM_;
  std::shared_ptr<SharedValueArray> runningTotals_;
  std::shared_ptr<const FontFamilyList> fontFamilies_;
};

}  // namespace vr
