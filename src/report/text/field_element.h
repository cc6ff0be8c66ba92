// A field within a text. The design view shows its name or a sample, as one piece that is never broken; for
// each record it becomes runs of text. A paragraph and the editor's document share it.
#pragma once
#include "report/formats/field_format.h"
#include "report/text/paragraph_element.h"

namespace vr {

class CDC;
class RDParagraphArray;
class RDTextObject;
struct FieldValueSource;
struct ParagraphFormat;

// What a text is formatted for.
struct TextRecord {
  FieldValueSource& values;
  FormulaContext formulas = {};
  const RDFontColour* look = nullptr;  // replaces the font and colour of all of the text
};

class RDFieldElement : public RDParagraphElement, public Pooled<RDFieldElement> {
 public:
  static constexpr uint16_t kTag = 196, kEndTag = 197;
  // A field counts as this many characters in positions of the text.
  static constexpr int32_t kCharacters = 2;

  RDFieldElement() = default;
  // The element has the default format of the field's type.
  RDFieldElement(RDFieldDefinition&, LogicalFont*, Color = {});
  RDFieldElement(RDFontColour, RDFieldDefinition*, RDFieldFormat);
  ~RDFieldElement() override;
  // What is not given is copied. The copy has no owner.
  Ref<RDFieldElement> Duplicate(const RDFontColour* = nullptr, const RDFieldFormat* = nullptr) const;
  bool IsFieldElement() const override { return true; }
  int32_t GetTextLength() const override { return kCharacters; }

  RDFieldDefinition* GetFieldDefinition() const { return field_.get(); }
  void SetFieldDefinition(RDFieldDefinition*);
  const RDFieldFormat& GetFieldFormat() const { return format_; }
  void SetFieldFormat(const RDFieldFormat&);
  void TakeDefaultFormat();  // Takes the default format of its field's type.
  bool TakeSystemFormats();  // Answers false if its format does not ask for them.
  RDTextObject* GetOwner() const { return owner_; }
  void SetOwner(RDTextObject*);  // The owner hears of the field's changes, with the element as their source.
  int32_t width = 0;             // The width of its box in the editor; 0 means that of its display text.

  void OnDependencyChanged(QMObject* source, int32_t hint, intptr_t value) override;
  void GetUsedFields(FieldCollector&, FieldWalk) const override;
  ErrorCode RebindField(RDSection& target) override;  // a group's summary becomes that of the target's group

  // ---- In the design view
  ErrorCode GetDisplayText(std::string&) const;
  ErrorCode DrawInEditor(CDC&, const Rect& device) const;
  ErrorCode Analyse() override;

  // ---- For a record. Failures answer error::embeddedFieldNotFormatted, with their cause.
  bool HasFormattedTextValue() const;  // its value may be RTF or HTML
  ErrorCode FormatToTextElement(const TextRecord&, Ref<RDTextElement>&) const;
  // Appends the value to the last of the paragraphs. Paragraphs that the value begins have its formats, and
  // what it says nothing of is as around the field.
  ErrorCode BuildFormattedElements(const TextRecord&, const ParagraphFormat& around, RDParagraphArray&) const;

  // ---- Stored forms (paragraph_stream.cpp)
  ErrorCode SaveTSLV(QMTSLVStream&) override;
  ErrorCode LoadTSLV(QMTSLVStream&) override;
  ErrorCode SerializeEx(QMArchive&) override;
  ErrorCode StoreToArchive(QMArchive&) const override;
  ErrorCode LoadFromArchive(QMArchive&, RDSection& target) override;
  ErrorCode SaveToGlobalMemory(std::string& block) const;  // the archive form by itself, for undo
  ErrorCode LoadFromGlobalMemory(std::string block, RDSection& target);

 private:
  struct Resolved;
  ErrorCode resolve(const TextRecord&, Resolved&) const;
  Ref<RDTextElement> makeValueText(std::string, const RDFontColourInstance&) const;
  ErrorCode appendImported(std::string_view, const Resolved&, bool overridden, const ParagraphFormat& around,
                           RDParagraphArray&) const;
  void bindFormulas();

  FieldReference field_{this};
  RDFieldFormat format_;
  RDTextObject* owner_ = nullptr;
};

}  // namespace vr
