// 20,000 HTML values of about 500 characters are imported, and read back as runs: against the toolkit's text
// document, whose fragments are walked.
#include <QGuiApplication>
#include <QTextBlock>
#include <QTextDocument>

#include "compare.h"
#include "platform/base/text.h"
#include "plugins/text/vrpaig80/import.h"

namespace {

using namespace vr::textEngine;

constexpr int kValues = 20'000;

std::string htmlValue(int number) {
  const std::string order = std::to_string(number * 7919 % 100'000);
  return "<p>Dear <b>customer</b>, your order <font color=\"#c00000\">" + order +
         "</font> has left our warehouse in <i>Łódź</i>.</p><p align=\"center\"><font face=\"Arial\" "
         "size=\"4\">"
         "We are pleased to tell you that it weighs <u>less than expected</u>.</font></p><ul><li>Apples "
         "&amp; "
         "pears, which were picked this morning</li><li>Bread from the <b><i>old</i></b> bakery</li></ul>"
         "<p>Please open it soon, since fruit is best when it is fresh. Our <span style=\"font-weight: bold; "
         "color: navy\">service</span> answers all your questions.</p>";
}

// Both answer how many characters the runs have, without the lists' marks.
size_t importedCharacters(const std::vector<std::string>& values) {
  size_t characters = 0;
  for (const std::string& value : values)
    for (const Piece piece = readHtml(value, {.face = "Arial"});
         const Paragraph& paragraph : piece.paragraphs)
      for (const Run& run : paragraph.runs)
        characters += size_t(run.characters) - (run.text.starts_with("•\t") ? 2 : 0);
  return characters;
}

size_t peerCharacters(const std::vector<std::string>& values) {
  size_t characters = 0;
  for (const std::string& value : values) {
    QTextDocument document;
    document.setHtml(QString::fromStdString(value));
    for (QTextBlock block = document.begin(); block.isValid(); block = block.next())
      for (auto fragment = block.begin(); !fragment.atEnd(); ++fragment)
        characters += size_t(fragment.fragment().text().size());
  }
  return characters;
}

}  // namespace

int main(int argc, char** argv) {
  setenv("QT_QPA_PLATFORM", "offscreen", 0);
  QGuiApplication application(argc, argv);
  keepFreedMemory();
  std::vector<std::string> values;
  for (int i = 0; i < kValues; ++i) values.push_back(htmlValue(i));
  size_t ours = 0, peers = 0;
  compare(
      "rich_text_import", "QTextDocument", [&] { ours = importedCharacters(values); },
      [&] { peers = peerCharacters(values); });
  if (ours != peers) {
    std::fprintf(stderr, "the texts differ: %zu and %zu characters\n", ours, peers);
    return 1;
  }
}
