/*
 * Moves the items that tie fields to their places in the record to and from files. In the stream,
 * SaveTSLV and LoadTSLV enter the item's own transferRecord, whose record contains the one of
 * TransferPlace, which in turn contains the field. One table of steps serves both directions. In
 * the older archive, which is only read, ReadFromArchive makes an item of the stored kind, and
 * each SerializeEx has its base's part read before its own. Both ways set the field through
 * transferTarget, and what is derived from the field can only be taken after that.
 */
#include "engine/analysis/items/association_item.h"

#include "engine/analysis/items/item_records.h"
#include "engine/analysis/items/summary_item.h"
#include "report/fields/special_fields.h"

namespace vr {
namespace {

template <class Item>
std::unique_ptr<DSAssociationItem> makeArchivedItem() {
  return std::make_unique<Item>();
}
// The order is part of the file format: the stored kind less one is the index, so kind 3 makes a
// DSDatabaseFieldAssociationItem. Moving an entry would make older reports load as the wrong
// items.
constexpr std::unique_ptr<DSAssociationItem> (*kArchivedKinds[])() = {
    // from 1
    makeArchivedItem<DSAssociationItem>,
    makeArchivedItem<DSFieldAssociationItem>,
    makeArchivedItem<DSDatabaseFieldAssociationItem>,
    makeArchivedItem<DSSpecialFieldAssociationItem>,
    makeArchivedItem<DSFormulaAssociationItem>,
    makeArchivedItem<DSSummaryAssociationItem>,
};

}  // namespace

void DSAssociationItem::OnDependencyChanged(QMObject* source, int32_t hint, intptr_t) {
  // The field is let go as soon as it announces its end. Any other notice leaves it in place and
  // only marks the item.
  if (hint == HintDeleted && target_.Is(source)) SetTarget(nullptr);
  changed = true;
}

EvaluationLevel DSFieldAssociationItem::GetEvaluationLevel() const {
  return GetTarget() ? GetTarget()->GetEvaluationLevel() : EvaluationLevel::None;
}

// The flag is taken once and does not follow the field. DSReportAnalysis::hasColumnsInUse later
// compares it with what the field says by then.
DSDatabaseFieldAssociationItem::DSDatabaseFieldAssociationItem(RDFieldDefinition* field,
                                                               uint16_t recordOffset, uint16_t nullBitIndex)
    : DSFieldAssociationItem(field, recordOffset, nullBitIndex),
      beforeReading(field && field->IsEvaluatedBeforeReadingRecords()) {}

DSSQLExpressionAssociationItem::DSSQLExpressionAssociationItem(RDFieldDefinition* field,
                                                               uint16_t recordOffset, uint16_t nullBitIndex)
    : DSFieldAssociationItem(field, recordOffset, nullBitIndex),
      beforeReading(field && field->IsEvaluatedBeforeReadingRecords()) {
  // The cast is not checked, so the caller must pass an SQL expression field or null. The text is
  // kept to notice a later change of the expression.
  if (field) expressionText = static_cast<RDSQLExpressionFieldDefinition*>(field)->GetExpressionText();
}

// The level is the caller's choice and is not asked of the formula. The copy is the plain one, not
// that of CompiledCopy::OfFile, which loading uses.
DSFormulaAssociationItem::DSFormulaAssociationItem(RDFormulaFieldDefinition* formula, uint16_t recordOffset,
                                                   uint16_t nullBitIndex, EvaluationLevel level)
    : DSFieldAssociationItem(formula, recordOffset, nullBitIndex),
      compiledCopy(formula),
      evaluationLevel(level) {}

RDFormulaFieldDefinition* DSFormulaAssociationItem::GetField() const {
  return static_cast<RDFormulaFieldDefinition*>(GetTarget());
}

// ---- Records

ErrorCode DSAssociationItem::transferTarget(FieldSink& sink) {
  if (sink.IsStoring()) return transferFieldReference(sink, target_);
  // The field is first read into a separate reference, so that one of the wrong kind is refused
  // before it becomes the target.
  FieldReference read(nullptr, CountedAs::Nothing);
  if (auto e = transferFieldReference(sink, read)) return e;
  // A missing field is no error: the item then has no target, as after SaveWithoutTarget.
  if (read && !admits(*read)) return QMSetError(error::unsupportedVersion);
  SetTarget(read.get());
  return 0;
}

ErrorCode DSFieldAssociationItem::SaveTSLV(QMTSLVStream& stream) {
  FieldSink sink(stream, true);
  return transferRecord(sink);
}

ErrorCode DSFieldAssociationItem::SaveWithoutTarget(QMTSLVStream& stream) {
  // This has to live until the save is over, because SaveTSLV writes whatever target_ holds at
  // that moment.
  const SetAside target(target_);
  return SaveTSLV(stream);
}

ErrorCode DSFieldAssociationItem::LoadTSLV(QMTSLVStream& stream) {
  FieldSink sink(stream, false);
  return transferRecord(sink);
}

ErrorCode DSFieldAssociationItem::TransferPlace(FieldSink& sink) {
  static constexpr Step<DSFieldAssociationItem> kTargetSteps[] = {
      call<[](FieldSink& sink, DSFieldAssociationItem& item) {
        return item.transferTarget(sink);
      }>(),
      field<&DSFieldAssociationItem::valueIndex>(As::Word),
  };
  // The steps run in the order in which the values lie in the file, for reading as for writing, so
  // they cannot be rearranged.
  static constexpr Step<DSFieldAssociationItem> kPlaceSteps[] = {
      call<[](FieldSink& sink, DSFieldAssociationItem& item) {
        return transferItemRecord(sink, item, 64, kTargetSteps);
      }>(),
      field<&DSFieldAssociationItem::nullBitIndex>(As::Word),
      field<&DSFieldAssociationItem::recordOffset>(As::Word),
      field<&DSFieldAssociationItem::fromServer>(As::Short, {.group = 1}),
  };
  return transferItemRecord(sink, *this, 65, kPlaceSteps);
}

ErrorCode DSDatabaseFieldAssociationItem::transferRecord(FieldSink& sink) {
  // The flag is read back as it was stored, not asked of the field again, so it still tells how
  // the records were laid out.
  static constexpr Step<DSDatabaseFieldAssociationItem> kSteps[] = {
      call<transferPlace>(),
      field<&DSDatabaseFieldAssociationItem::beforeReading>(As::Short),
  };
  return transferItemRecord(sink, *this, 7, kSteps);
}

ErrorCode DSSQLExpressionAssociationItem::transferRecord(FieldSink& sink) {
  static constexpr Step<DSSQLExpressionAssociationItem> kSteps[] = {
      call<transferPlace>(),
      field<&DSSQLExpressionAssociationItem::beforeReading>(As::Short),
      field<&DSSQLExpressionAssociationItem::expressionText>(As::Text),
  };
  return transferItemRecord(sink, *this, 63, kSteps);
}

ErrorCode DSSpecialFieldAssociationItem::transferRecord(FieldSink& sink) {
  static constexpr Step<DSSpecialFieldAssociationItem> kSteps[] = {call<transferPlace>()};
  return transferItemRecord(sink, *this, 23, kSteps);
}

ErrorCode DSFormulaAssociationItem::transferRecord(FieldSink& sink) {
  static constexpr Step<DSFormulaAssociationItem> kSteps[] = {
      call<transferPlace>(),
      call<[](FieldSink& sink, DSFormulaAssociationItem& item) -> ErrorCode {
        // This has to stand between its neighbours: the place sets the field that is asked here,
        // and a stored level, read next, replaces the one taken from the field. A file without a
        // level keeps the field's.
        if (!sink.IsStoring()) item.takeStateOfField();
        return 0;
      }>(),
      field<&DSFormulaAssociationItem::evaluationLevel>(As::Compact, {.group = 1}),
  };
  if (auto e = transferItemRecord(sink, *this, 8, kSteps)) return e;
  // The level can come from a file as a number that stands for none, so anything above
  // WhilePrinting is refused.
  return evaluationLevel <= EvaluationLevel::WhilePrinting ? 0 : QMSetError(error::unsupportedVersion);
}

// A record selection gets no copy. The analysis then takes the selection that it finds as the one for which
// the records were read (renewSelection).
void DSFormulaAssociationItem::takeStateOfField() {
  const RDFormulaFieldDefinition* formula = GetField();
  if (!formula) return;
  if (formula->GetFormulaKind() != FLFormulaKind::RecordSelection) RefreshCompiledCopy();
  evaluationLevel = formula->GetEvaluationLevel();
}

// ---- The older form

ErrorCode DSAssociationItem::ReadFromArchive(QMArchive& archive, std::unique_ptr<DSAssociationItem>& item) {
  item = nullptr;
  uint16_t kind;
  // Kind 0 means that nothing was stored: the answer is success with a null item.
  if (auto e = readArchivedKind(archive, std::size(kArchivedKinds), kind); e || !kind) return e;
  std::unique_ptr<DSAssociationItem> read = kArchivedKinds[kind - 1]();
  if (auto e = read->SerializeEx(archive)) return e;
  // The caller gets the item only when all its parts were read. After an error it has null.
  item = std::move(read);
  return 0;
}

ErrorCode DSAssociationItem::SerializeEx(QMArchive& archive) {
  // There is no base part here, hence the 0. Derived classes pass their base's SerializeEx call in
  // its place; being an argument, it is evaluated first, so the base's bytes are consumed before
  // their own.
  return readArchivedPart(archive, error::fieldItemNotLoaded, 0, [&] {
    FieldSink sink(archive);
    return transferTarget(sink);
  });
}

ErrorCode DSFieldAssociationItem::SerializeEx(QMArchive& archive) {
  return readArchivedPart(archive, error::fieldPositionNotLoaded, DSAssociationItem::SerializeEx(archive),
                          [&] {
                            // The offset comes before the null bit here, the reverse of the order
                            // in TransferPlace.
                            if (auto e = archive.ReadWord(recordOffset)) return e;
                            return archive.ReadWord(nullBitIndex);
                          });
}

ErrorCode DSDatabaseFieldAssociationItem::SerializeEx(QMArchive& archive) {
  return readArchivedPart(archive, error::databaseFieldItemNotLoaded,
                          DSFieldAssociationItem::SerializeEx(archive), [&]() -> ErrorCode {
                            // The archive does not hold the flag, so it is asked of the field that
                            // the base part has just set.
                            beforeReading = GetTarget() && GetTarget()->IsEvaluatedBeforeReadingRecords();
                            return 0;
                          });
}

ErrorCode DSSpecialFieldAssociationItem::SerializeEx(QMArchive& archive) {
  // The class adds no values, but its part has a beginning of its own that must be read past.
  return readArchivedPart(archive, error::specialFieldItemNotLoaded,
                          DSFieldAssociationItem::SerializeEx(archive), [] { return ErrorCode(); });
}

ErrorCode DSFormulaAssociationItem::SerializeEx(QMArchive& archive) {
  return readArchivedPart(archive, error::formulaItemNotLoaded, DSFieldAssociationItem::SerializeEx(archive),
                          [&]() -> ErrorCode {
                            takeStateOfField();
                            return 0;
                          });
}

}  // namespace vr
