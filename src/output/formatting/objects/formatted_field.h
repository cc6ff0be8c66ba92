// One field's value for one record. Strings and persistent memos become paragraphs; every other value becomes
// a value text, which has several lines only for a transient memo.
#pragma once
#include "framework/base/pool.h"
#include "output/formatting/objects/in_grid_cell.h"
#include "output/formatting/objects/lines_object.h"
#include "values/data_value.h"
#include "values/format.h"

namespace vr {

class RDFieldObject;

class PFFormattedFieldObject : public PFFormattedLinesObject, public Pooled<PFFormattedFieldObject, 8192> {
 public:
  explicit PFFormattedFieldObject(RDFieldObject&, PFFormattedSection* = nullptr);

  // Call it first if the value is a text, whatever the type of the field that the object shows.
  void ShowOwnText() {
    showsOwnText_ = true;
    valueType_ = FieldType::String;
  }
  // Ends of ranges that have no room beside each other go on below.
  void ShowRanges(Ref<DSDataValue> text) {
    ShowOwnText();
    showsRanges_ = true;
    SetValue(std::move(text));
  }
  // Resolves the field format, and keeps the value if that prints. The value may be null. One that does not
  // last is copied, for its bytes may lie in the record.
  enum class ValueLife : uint8_t { ThisRecord, Lasts };
  ErrorCode TakeValue(DSRecordReader&, Ref<DSDataValue>, ValueLife = ValueLife::ThisRecord);
  // The value's bytes must outlive the object.
  void SetValue(Ref<DSDataValue> value) { value_ = std::move(value); }
  void SetFieldFormat(std::shared_ptr<const RDFieldFormatInstance> format) {
    fieldFormat_ = std::move(format);
  }
  void SetFontColour(std::shared_ptr<const RDFontColourInstance> look) { fontColour_ = std::move(look); }
  DSDataValue* GetValue() const { return value_.get(); }
  const RDFieldFormatInstance* GetFieldFormat() const { return fieldFormat_.get(); }
  const RDFontColourInstance* GetFontColour() const { return fontColour_.get(); }
  const FLValueFormat* GetValueText() const { return valueText_ ? &*valueText_ : nullptr; }
  // A value that is too long for its line ends in "…". Numbers that must not be cut show that themselves.
  void MarkValueIfCut();

  bool IsVisible() const override { return value_ && PFFormattedObject::IsVisible(); }
  bool IsBlank() const override;
  ErrorCode Format(bool& dropped, const FormatRequest&) override;
  ErrorCode ResolveFontColour(const FormulaContext&);
  ErrorCode Split(bool& kept, SplitRequest&) override;
  void FitToContent(QMDrawContext& measuring) override;

  void DrawContent(QMDrawContext&, const Rect& clip, Point offset) override;
  bool FindText(const TextSearch&, int32_t& position) const override;
  bool HasDrillDownPath() const override;

  ErrorCode LoadValue() override;
  void UnloadValue() override;
  void RegisterResources(PageContentWriter&) override;

 protected:
  ErrorCode describeRecord(FormulaContext&, std::vector<FLNamedValue>& cell) const override;

 private:
  bool isParagraphValue() const;
  int32_t alignment() const;
  ErrorCode valueBytes(const void*&) const;  // null without a value
  ErrorCode format(const FormatRequest&);
  ErrorCode layOutText(const FormatRequest&, const PFSplitState*);
  ErrorCode buildParagraphs();
  ErrorCode layOutValueText(const FormatRequest&, const PFSplitState*);
  bool hasSymbolAbove(const FormatRequest&) const;

  bool canGrow() const override { return showsRanges_ || PFFormattedLinesObject::canGrow(); }
  uint32_t countLines() const override;
  int32_t heightOfLines(uint32_t count) const override;
  uint32_t mostLines() const override { return fieldFormat_->string->maxNumberOfLines; }
  void keepLines(uint32_t count) override;
  void describeRest(PFSplitState&) const override;

  // The saving functions lie in field_page_record.cpp.
  ErrorCode save(PageContentWriter&, Point offset, std::optional<CellPlace>) const override;
  ErrorCode saveValueText(PageContentWriter&, bool withValue) const;
  std::vector<std::string> textsOf(const FLValueFormat* value) const;  // null: those of the paragraphs

  Ref<DSDataValue> value_;
  std::shared_ptr<const RDFontColourInstance> fontColour_;
  std::shared_ptr<const RDFieldFormatInstance> fieldFormat_;
  std::optional<FLValueFormat> valueText_;
  std::unique_ptr<FLValueFormat> wholeValue_;  // null, but where that ends in "…" for want of room
  FieldType valueType_ = FieldType::Unknown;   // Some fields search the report for it.
  bool showsOwnText_ = false, showsRanges_ = false;
  bool lacksPageCount_ = false;  // The text has its room, and is not shown.
};

class PFFormattedFieldObjectInCrossTab : public InGridCell<PFFormattedFieldObject>,
                                         public Pooled<PFFormattedFieldObjectInCrossTab, 8192> {
 public:
  using Pooled<PFFormattedFieldObjectInCrossTab, 8192>::operator new;
  using Pooled<PFFormattedFieldObjectInCrossTab, 8192>::operator delete;
  using InGridCell::InGridCell;
  bool IsFieldInCrossTab() const override { return true; }
};

}  // namespace vr
