// A letter of 2,000 characters with three fields is broken into lines for 10,000 records: ours against the
// toolkit's text layout, with the same text, font and width.
#include <QGuiApplication>
#include <QTextLayout>
#include <chrono>
#include <cstdio>
#include <cstdlib>

#include "framework/draw/font_manager.h"
#include "report/bands/section.h"
#include "report/text/text_object.h"
#include "report/text/value_source.h"
#include "support/test_report.h"

namespace {

using namespace vr;

// The peer takes the same two numbers as pixels, so a line holds about as much text on both sides.
constexpr int kRecords = 10000, kFontSize = 200, kWidth = 8640;
constexpr const char* kFields[] = {"Customers.Name", "Customers.Country", "Orders.Notes"};

// Always 500 bytes: eight sentences of 67 make 536, which are cut to 499, and the space at the end
// keeps the following field a word of its own. The letter uses this text four times, with a field
// between each two.
std::string fixedText() {  // a quarter of the letter
  std::string text;
  while (text.size() < 500) text += " We are pleased to tell you that your order has left our warehouse.";
  return text.substr(0, 499) + " ";
}

// Both sides take their values from here, so they break the same text: record 1 gives "Größe
// 7919", record 13 "Größe 2947".
std::string valueOf(int record) {
  return "Größe " + std::to_string(record * 7919 % 100000);
}

// Answers the same value for all three fields. The loop in `ourLines` counts `record` up, and so
// the letter changes from record to record.
struct Values : FieldValueSource {
  int record = 0;
  ErrorCode GetFieldValue(RDFieldDefinition& field, Ref<DSDataValue>& value) override {
    value = makeRef<DSCachedDataValue>(&field, ValueBytes::OfText(valueOf(record)));
    return 0;
  }
};

// All of it is one paragraph, so that no line can be taken from the record before.
long ourLines() {
  TestReport report;
  LogicalFont* font = report.definition().GetFontManager()->GetFont({.face = "Arial", .size = kFontSize});
  auto letter = RDTextObject::CreateWithText(&report.details(), fixedText(), font);
  // Continues the paragraph that holds the first quarter, so the elements are in the order in
  // which the peer joins its string.
  for (const char* name : kFields) {
    letter->GetParagraphs()[0]->AddElement(makeRef<RDFieldElement>(report.field(name), font));
    letter->GetParagraphs()[0]->AddElement(makeRef<RDTextElement>(fixedText(), font, Color{}));
  }
  long lines = 0;
  for (Values values; values.record < kRecords; ++values.record) {
    // A new array for each record, so that each one is formatted and broken from the start.
    Ref<RDParagraphArray> text;
    must(letter->BuildFormattedParagraphs({values}, text));
    text->BreakAllParagraphs({kWidth});
    lines += text->GetTotalLineCount();
  }
  return lines;
}

long peerLines() {
  // Has the same character widths as Arial, which our side asks for. Kerning and hinting are
  // switched off, since both would change the widths and with them the breaks.
  QFont font("Liberation Sans");
  font.setPixelSize(kFontSize);
  font.setKerning(false);
  font.setHintingPreference(QFont::PreferNoHinting);
  const QString fixed = QString::fromStdString(fixedText());
  long lines = 0;
  for (int record = 0; record < kRecords; ++record) {
    QString text = fixed;
    for (size_t i = 0; i < std::size(kFields); ++i) text += QString::fromStdString(valueOf(record)) + fixed;
    QTextLayout layout(text, font);
    layout.beginLayout();
    // Each line gets its width before the next is created, because the next begins where this one
    // ends. An invalid line says that the text is used up.
    for (QTextLine line; (line = layout.createLine()).isValid(); ++lines) line.setLineWidth(kWidth);
    layout.endLayout();
  }
  return lines;
}

// The time includes what `run` prepares: the report and its letter on our side, the font on the
// other.
double seconds(long (*run)(), long& lines) {
  const auto start = std::chrono::steady_clock::now();
  lines = run();
  return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

}  // namespace

int main(int argc, char** argv) {
  // Has to come before the application object, which chooses its platform by it. The 0 keeps a
  // value that the user has set.
  setenv("QT_QPA_PLATFORM", "offscreen", 0);
  QGuiApplication application(argc, argv);
  long lines = 0, theirLines = 0;
  const double ours = seconds(ourLines, lines), peers = seconds(peerLines, theirLines);
  // Breaks may differ a little, so up to one line per record on average is allowed. A larger
  // difference means that the two did not lay out the same text, and their times say nothing.
  if (std::abs(lines - theirLines) > kRecords) {
    std::fprintf(stderr, "the counts of lines differ: %ld and %ld\n", lines, theirLines);
    return 1;
  }
  std::printf("bench text_layout ratio %.1f (ours %.4f s, QTextLayout %.4f s)\n", peers / ours, ours, peers);
}
