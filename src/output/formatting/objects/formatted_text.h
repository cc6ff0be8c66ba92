// A text object for one record: its paragraphs with the values of their fields, and with what a format event
// has set.
#pragma once
#include "framework/base/pool.h"
#include "output/formatting/objects/in_grid_cell.h"
#include "output/formatting/objects/lines_object.h"

namespace vr {

class RDTextObject;

class PFFormattedTextObject : public PFFormattedLinesObject, public Pooled<PFFormattedTextObject, 8192> {
 public:
  explicit PFFormattedTextObject(RDTextObject&, PFFormattedSection* = nullptr);

  void Suppress() { suppressed_ = true; }
  bool IsVisible() const override { return !suppressed_ && PFFormattedObject::IsVisible(); }
  bool HasEmptyContent() const override;
  ErrorCode Format(bool& dropped, const FormatRequest&) override;
  void FitToContent(QMDrawContext& measuring) override;
  ErrorCode Relayout(Size) override;
  ErrorCode Split(bool& kept, SplitRequest&) override;
  void RegisterResources(PageContentWriter&) override;

 protected:
  uint32_t mostLines() const override;
  RDTextObject& textObject() const;
  virtual const std::string* resolvedText() const;  // Null means the text of the design.

 private:
  ErrorCode format(const FormatRequest&);
  ErrorCode buildParagraphs(const FormulaContext&);
  bool hasLinesOfDesign() const;
  ErrorCode save(PageContentWriter&, Point offset, std::optional<CellPlace>) const override;

  bool suppressed_ = false;
  bool plain_ = true;  // it shows the lines of the design
};

// Gives an object its text for a record. Nothing here is such a source: the heading of an OLAP grid hands its
// texts over by ApplyText.
class ResolvedTextSource {
 public:
  virtual ErrorCode GetResolvedText(DSRecordReader&, std::string&) const = 0;

 protected:
  ~ResolvedTextSource() = default;
};

// Shows a text of its own in the format of the design's.
class PFFormattedResolvedTextObject : public PFFormattedTextObject,
                                      public Pooled<PFFormattedResolvedTextObject, 8192> {
 public:
  using Pooled<PFFormattedResolvedTextObject, 8192>::operator new;
  using Pooled<PFFormattedResolvedTextObject, 8192>::operator delete;
  using PFFormattedTextObject::PFFormattedTextObject;
  bool HasResolvedText() const override { return true; }

  // Call it before Format. Until then the object shows what the text object has.
  void SetTextSource(const ResolvedTextSource* source) { source_ = source; }
  ErrorCode ResolveText(DSRecordReader&);  // Applies the text of the source, if it has one.
  void ApplyText(std::string text) { text_ = std::move(text); }

 private:
  const std::string* resolvedText() const override;

  const ResolvedTextSource* source_ = nullptr;
  std::optional<std::string> text_;
};

class PFFormattedTextObjectInCrossTab : public InGridCell<PFFormattedTextObject>,
                                        public Pooled<PFFormattedTextObjectInCrossTab, 8192> {
 public:
  using Pooled<PFFormattedTextObjectInCrossTab, 8192>::operator new;
  using Pooled<PFFormattedTextObjectInCrossTab, 8192>::operator delete;
  using InGridCell::InGridCell;
  bool IsTextInCrossTab() const override { return true; }
};

}  // namespace vr
