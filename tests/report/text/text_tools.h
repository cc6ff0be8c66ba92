// Texts as tests write them: "Dear |{Customers.Name}|,\r¶Next" has two paragraphs; "|" parts the elements.
#pragma once
#include <doctest/doctest.h>

#include "framework/draw/font_manager.h"
#include "platform/base/text.h"
#include "report/bands/section.h"
#include "report/objects/object_format.h"
#include "report/text/text_object.h"
#include "report/text/value_source.h"
#include "support/test_report.h"

namespace vr::textTest {

// With it a text's width is its character count times 100: "Dear " takes 500.
constexpr int32_t kPitch = 100;  // of every character, where a test counts widths

// The separator is a whole string, so it may be longer than one byte. There is one part more than
// there are separators: an empty text gives one empty part, and "a||b" gives an empty one in the
// middle. The separator must not be empty, because it would be found at 0 for ever.
inline std::vector<std::string> split(std::string_view text, std::string_view separator) {
  std::vector<std::string> parts;
  for (size_t at; (at = text.find(separator)) != text.npos; text.remove_prefix(at + separator.size()))
    parts.emplace_back(text.substr(0, at));
  parts.emplace_back(text);
  return parts;
}

// "one/two": what stands on each line that is shown, without line breaks.
inline std::string linesOf(const RDParagraph& paragraph) {
  std::string all, lines;
  std::vector<size_t> starts;
  for (auto& element : paragraph.GetElements()) {
    starts.push_back(all.size());
    all += element->GetText();
  }
  // A line start is an element and an offset in it. With the elements "Dear " and "Anna", starts
  // is 0 and 5, so element 1 at offset 2 is 7 in the joined text.
  auto offsetOf = [&](uint32_t line) {
    const TextPlace at = paragraph.GetLineStart(line).start;
    return starts[at.element] + at.offset;
  };
  // A line ends where the next one starts, so the last line relies on GetLineStart also answering
  // for the line after it.
  for (uint32_t i = 0; i < paragraph.GetLineCount(); ++i)
    if (!paragraph.IsLineSuppressed(i)) lines += "/" + all.substr(offsetOf(i), offsetOf(i + 1) - offsetOf(i));
  // Line breaks go only after the cutting, since the offsets count them.
  std::erase_if(lines, [](char c) { return c == '\r' || c == '\n'; });
  // Drops the slash before the first line. With no line shown there is nothing to drop and the
  // result is empty.
  return lines.erase(0, 1);
}

// Paragraphs without height are left out. The others are joined by the same slash as their lines,
// so "a/b" and "c" become "a/b/c".
inline std::string linesOf(const RDParagraphArray& paragraphs) {
  std::string lines;
  for (auto& paragraph : paragraphs)
    if (paragraph->GetHeight()) lines += "/" + linesOf(*paragraph);
  return lines.erase(0, 1);
}

class TextReport : public TestReport {
 public:
  using TestReport::TestReport;

  LogicalFont* font(int32_t size = 200, uint8_t charSet = 0) const {
    return definition().GetFontManager()->GetFont({.face = "Arial", .charSet = charSet, .size = size});
  }
  // Holds for font() with its defaults, which is the font paragraph() gives to its elements.
  int32_t lineHeight() const {
    const FontMetrics& metrics = font()->GetMetrics();
    return metrics.ascent + metrics.descent + metrics.externalLeading;
  }

  std::unique_ptr<RDParagraph> paragraph(std::string_view text, ParagraphFormat format = {},
                                         int32_t pitch = kPitch) const {
    auto made = std::make_unique<RDParagraph>(nullptr, std::move(format));
    for (const std::string& part : split(text, "|")) {
      Ref<RDParagraphElement> element;
      // The first and last characters are cut off as braces without a look at the last:
      // "{Customers.Name}" has 16, and the 14 between them name the field. Other parts become text
      // elements, even empty ones, so an empty text still makes one element.
      if (part.starts_with('{'))
        element = makeRef<RDFieldElement>(field(part.substr(1, part.size() - 2)), font());
      else
        element = makeRef<RDTextElement>(part, font(), Color{});
      element->SetCharacterSpacing(pitch);
      made->AddElement(std::move(element));
    }
    return made;
  }

  // Without a section the text goes into the details. The section takes over the object, so the
  // reference lasts only as long as the object stays there.
  RDTextObject& addText(std::string_view text, ParagraphFormat format = {}, int32_t pitch = kPitch,
                        RDSection* section = nullptr) const {
    if (!section) section = &details();
    auto object = std::make_unique<RDTextObject>(section);
    for (const std::string& one : split(text, "¶")) object->AddParagraph(paragraph(one, format, pitch));
    object->SetRect({0, 0, 5000, 2000});
    return static_cast<RDTextObject&>(section->AddObject(std::move(object)));
  }

  // Returns the error instead of throwing, for tests that expect one. Lines are not broken yet;
  // formatted() does that.
  ErrorCode format(const RDTextObject& text, DSRecordReader& record, Ref<RDParagraphArray>& result) const {
    CurrentRecordValues values(record);
    return text.BuildFormattedParagraphs({values, {&record}, text.GetFontColourOverride()}, result);
  }
  // Breaks lines at the width of the object's own text room, which linesOf() needs. A new size of
  // the object therefore shows only after another call.
  Ref<RDParagraphArray> formatted(const RDTextObject& text, size_t row = 0) const {
    Ref<RDParagraphArray> result;
    must(format(text, *reader(row), result));
    result->BreakAllParagraphs({text.GetTextRoom().cx});
    return result;
  }
};

// Change gets the whole present format by reference, so whatever it leaves alone is set again as
// it was.
template <class Change>
void changeFieldFormat(RDFieldElement& field, Change change) {
  RDFieldFormat format = field.GetFieldFormat();
  change(format);
  field.SetFieldFormat(format);
}

}  // namespace vr::textTest
