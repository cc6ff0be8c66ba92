// Rich text: paragraphs of runs and embedded fields.
#pragma once
#include "report/objects/report_object.h"

namespace vr {

class RDTextObject : public RDReportObject {
 public:
  RDTextObject();
  ~RDTextObject() override;
  static std::unique_ptr<RDTextObject> CreateWithText(RDSection*, std::string_view, LogicalFont*, Color = {});
  static ErrorCode CreateForSection(std::unique_ptr<RDTextObject>&, RDSection*);
  const ObjectKind& kind() const override { return kTextObjectKind; }

  std::string GetText(bool lineFeeds = false) const;  // "[]" stands for a field
  ErrorCode SetText(std::string_view);
  bool IsSinglePlainRun() const;  // also: IsSimpleSingleLine
  int32_t GetFieldElementCount() const;
  void RebuildFieldIndex();  // also: ResetEngineState
  int32_t MeasureText();     // its height

  int32_t GetHorAlignment() const;
  void SetHorAlignment(int32_t);
  LogicalFont* GetFontAt(int32_t position) const;
  Color GetTextColourAt(int32_t position) const;
  void SetTextFont(LogicalFont*);
  void SetTextColour(Color);

  ErrorCode EnsureEngineDocumentLoaded();
  void ReleaseEngineDocument();
};

}  // namespace vr
