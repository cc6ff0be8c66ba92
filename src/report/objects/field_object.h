// Shows the value of one field.
//
//   159 { 158, field, count of highlighting conditions }   parts   font   field format   191 ...   160
//   161 { 159 }   the same   162                           in a cell of a cross-tab
#pragma once
#include "framework/base/pool.h"
#include "report/fields/formula_context.h"
#include "report/formats/field_format.h"
#include "report/formats/font_colour.h"
#include "report/objects/report_object.h"

namespace vr {

struct FLValueBox;
class FLValueFormat;

using HighlightCondition = HighlightRule;

class RDFieldObject : public RDReportObject, public Pooled<RDFieldObject, 8192> {
 public:
  RDFieldObject();
  // Formats that are given are copied, the others are new.
  RDFieldObject(RDSection*, RDFieldDefinition*, LogicalFont*, Color = {},
                const RDReportObjectFormat* = nullptr, const RDAdornmentType* = nullptr,
                const RDFieldFormat* = nullptr);
  ~RDFieldObject() override;
  const ObjectKind& kind() const override { return kFieldObjectKind; }

  RDFieldDefinition* GetFieldDefinition() const override { return field_.get(); }
  ErrorCode SetFieldDefinition(RDFieldDefinition*);
  ErrorCode SetSection(RDSection*) override;  // A group's summary becomes that of the new section's group.
  void OnDependencyChanged(QMObject* source, int32_t hint, intptr_t value) override;

  // ---- Formats
  const RDFontColour* GetFontColour() const override { return eventLook_ ? eventLook_.get() : &look_; }
  const RDFieldFormat* GetFieldFormat() const override {
    return eventFormat_ ? eventFormat_.get() : &*format_;
  }
  ErrorCode SetFontColour(const RDFontColour&);
  ErrorCode SetTextColour(Color);
  ErrorCode SetFieldFormat(const RDFieldFormat&);
  // A format that follows the system suits other values than before: a count needs no decimals. The type is
  // what formatTypeOf answered for the former ones.
  void FitFormat(FieldType before);
  const std::vector<HighlightCondition>& GetHighlightingConditions() const { return conditions_; }
  ErrorCode SetHighlightingConditions(std::vector<HighlightCondition>);
  ErrorCode ApplyDefaultFormats() override;
  ErrorCode UpdateAfterChange() override;
  void OnDefaultFormatsChanged() override;
  std::string GetToolTipText() override;

  // ---- The place
  bool CanMove() const override { return !IsInGridSectionHeading(); }
  bool CanMoveHorizontally() const override { return !IsInGridSectionHeading(); }
  bool CanMoveVertically() const override { return !IsInGridSectionHeading(); }
  std::optional<Size> GetNaturalSize() const override;
  std::optional<int32_t> GetBaseline() const override;
  void AdjustMinimumSize(Size&) const override;
  // The size at which it shows as much in that font as it does now. A text that cannot grow keeps its width.
  Size SizeForFont(const LogicalFont&) const;

  // ---- What it shows
  void GetUsedFields(FieldCollector&, FieldWalk) const override;
  bool IsMultiLineCapable() const override;
  bool IsRecordDependent() const override;
  bool HasDeferredContent() const override;
  bool HasDeferredContentDeep() const override;
  // Whether a value prints: nulls, empty texts and suppressed zeros do not.
  static bool ShowsValue(FieldType, const void* bytes, const RDFieldFormatInstance&);
  ErrorCode CreateFormattedObject(std::unique_ptr<PFFormattedObject>&, DSRecordReader&) override;
  void ClearFormattingState() override;
  ErrorCode WriteBounds(QMTSLVStream&) override;
  // What the design view shows: the field's name, or a sample of its values. It must have a field.
  ErrorCode FormatShownText(FLValueFormat&, const FLValueBox&) const;
  bool DrawContent(QMDrawContext&, Point offset, std::optional<Color> text) override;

  ErrorCode SerializeEx(QMArchive&) override;
  ErrorCode StoreToArchive(QMArchive&) override;
  ErrorCode LoadFromArchive(QMArchive&, const DataObject*, RDSection*) override;

 protected:
  ErrorCode SaveFields(QMTSLVStream&) override;
  ErrorCode LoadFromStream(QMTSLVStream&) override;
  ErrorCode SaveParts(QMTSLVStream&) override;
  ErrorCode LoadParts(QMTSLVStream&, RDSection*) override;
  virtual void onFieldDeleted() { leaveWith(field_); }

  FieldReference field_{this};

 private:
  FieldType valueType() const;
  RDFontColour& changedLook();
  void takeDefaultFormats();
  void takeSystemFormats();
  void floatCurrencySymbols();
  ErrorCode readFormat(QMTSLVStream&);
  ErrorCode bindFormulas();
  ErrorCode applyConditions();
  ErrorCode finishReading();

  RDFontColour look_;
  SharedFormat<RDFieldFormat> format_;
  std::vector<HighlightCondition> conditions_;
  uint16_t conditionsToRead_ = 0;  // LoadFromStream reads their count, and LoadParts the conditions.
  // What a client's format event has set, for one printing of the section; null without such a change.
  std::unique_ptr<RDFontColour> eventLook_;
  std::unique_ptr<RDFieldFormat> eventFormat_;
};

// What a grid is to the objects in its cells.
class GridCellOwner {
 public:
  virtual void ResizeCell(RDReportObject&, const Rect&) = 0;
  virtual void RemoveCellObject(RDReportObject&) = 0;  // Deletes the object.

 protected:
  ~GridCellOwner() = default;
};
// Asks the grid that has the object in a cell. Answers false if there is none.
bool ResizeInGrid(RDReportObject&, Size);

class RDFieldObjectInCrossTab : public RDFieldObject {
 public:
  RDFieldObjectInCrossTab() = default;
  RDFieldObjectInCrossTab(RDReportObject& grid, RDFieldDefinition*, LogicalFont*, Color = {});
  const ObjectKind& kind() const override { return kFieldInCrossTabKind; }
  static ErrorCode Create(QMTSLVStream&, RDReportObject& grid, std::unique_ptr<RDFieldObjectInCrossTab>&);

  RDReportObject* GetOwningGridObject() const override;
  bool CanMove() const override { return false; }
  void SetSize(Size) override;  // Asks the grid, which sets width and height.
  bool IsRecordDependent() const override { return true; }
  // The first makes nothing: the grid makes the objects of its cells, with the second.
  ErrorCode CreateFormattedObject(std::unique_ptr<PFFormattedObject>&, DSRecordReader&) override { return 0; }
  ErrorCode CreateFormattedObjectInGrid(std::unique_ptr<PFFormattedObject>&, DSRecordReader&,
                                        const class GridCellValues* cell, DSDataValue* value);
  ErrorCode SerializeEx(QMArchive&) override;

 private:
  ErrorCode SaveFields(QMTSLVStream&) override;
  ErrorCode LoadFromStream(QMTSLVStream&) override;
  void onFieldDeleted() override;
};

}  // namespace vr
