// The text editor's library against the toolkit's text document:
//
//   import   20,000 HTML values of about 500 characters are imported, and read back as runs; the peer's
//            fragments are walked
//   typing   5,000 keystrokes in the middle of a text of 2,000 paragraphs, each with its undo step and the
//            caret's place
#include <QAbstractTextDocumentLayout>
#include <QGuiApplication>
#include <QTextBlock>
#include <QTextCursor>
#include <QTextDocument>
#include <QTextLayout>

#include "compare.h"
#include "platform/base/text.h"
#include "plugins/text/vrpaig80/exports.h"
#include "plugins/text/vrpaig80/import.h"

namespace {

using namespace vr;
using namespace vr::textEngine;

// Compares the editor library with QTextDocument in two tasks, and checks after each that both
// sides hold equally many characters. For the import, two functions walk the same HTML values and
// count. For typing, OurEditor and PeerEditor load the same text, put the caret in its middle and
// receive the same keystrokes from typedLetter. A difference makes main return 1, and after a
// failed import the typing is not run.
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
  // Our runs include the mark of a list item, a bullet and a tab, which Qt keeps out of its
  // fragments. These are two characters, though four bytes in UTF-8, so 2 is taken off.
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
    // Qt counts UTF-16 units; the Polish letters in the values take one each. Breaks between
    // paragraphs are in no fragment and so are not counted.
    for (QTextBlock block = document.begin(); block.isValid(); block = block.next())
      for (auto fragment = block.begin(); !fragment.atEnd(); ++fragment)
        characters += size_t(fragment.fragment().text().size());
  }
  return characters;
}

bool importValues() {
  std::vector<std::string> values;
  for (int i = 0; i < kValues; ++i) values.push_back(htmlValue(i));
  // The callables assign these counts instead of adding to them, so it does not matter how often
  // compare runs them.
  size_t ours = 0, peers = 0;
  compare(
      "rich_text_import", "QTextDocument", [&] { ours = importedCharacters(values); },
      [&] { peers = peerCharacters(values); });
  if (ours != peers) std::fprintf(stderr, "the texts differ: %zu and %zu characters\n", ours, peers);
  return ours == peers;
}

// ---- Typing

constexpr int kParagraphs = 2'000, kKeystrokes = 5'000, kAreaWidth = 500;  // pixels

// Number 199 and every 200th after it is a paragraph break, which makes 25 in 5,000 keystrokes.
// The others go round the 45 characters of the sentence, so number 45 is a T again.
char typedLetter(int number) {
  constexpr std::string_view kTyped = "The quick brown fox jumps over the lazy dog. ";
  return number % 200 == 199 ? '\r' : kTyped[size_t(number) % kTyped.size()];
}

// Owns the engine's document and one undo step for each keystroke. Text, selection and first caret
// are set in the constructor, so they are not part of the timed typing.
class OurEditor {
 public:
  explicit OurEditor(const std::string& text) {
    pgInit(&globals_, &globals_.memory);
    EngineShape area{{0, 0, 800, kAreaWidth}};
    document_ = pgNew(&globals_, -1, &area, &area, 0, kEngineNewAttributes);
    const EngineFont font{.face = "Arial"};
    const auto every = everyEngineField<EngineFont>();
    pgSetFontInfo(document_, nullptr, &font, &every, 0);
    pgInsert(document_, text.data(), int32_t(text.size()), -1, EngineInsertMode::Data, 0, 0);
    // Depends on the length, so it has to follow the insertion of the text.
    pgSetSelection(document_, length() / 2, length() / 2, 0, 0);
    findCaret();
  }
  ~OurEditor() {
    // The steps go before the document that they were prepared from.
    for (EngineUndo* step : steps_) pgDisposeUndo(step);
    pgDispose(document_);
  }
  // A copy would dispose of the same document and steps a second time.
  OurEditor(const OurEditor&) = delete;
  int32_t length() const { return pgTextSize(document_); }

  // Each call adds another 5,000 keystrokes and continues where the last one ended, so text and
  // undo steps grow from run to run.
  void type() {
    for (int i = 0; i < kKeystrokes; ++i) {
      const char letter = typedLetter(i);
      // Prepared before the insertion, since the step has to know the text as it was.
      steps_.push_back(pgPrepareUndo(document_, EngineUndoVerb::Typing, nullptr));
      pgInsert(document_, &letter, 1, -1, EngineInsertMode::Keystroke, 0, 0);
      findCaret();
    }
  }

 private:
  // Asks for the caret's rectangle after each keystroke, as an editor must to draw it, so the work
  // of finding the place is timed too. A rectangle without height stops the benchmark.
  void findCaret() const {
    int32_t caret = 0;
    EngineRect place{};
    pgGetSelection(document_, nullptr, &caret);
    pgCharacterRect(document_, caret, 1, 1, &place);
    must(place.bottom > place.top);
  }

  EngineGlobals globals_{};
  EngineDocument* document_;
  std::vector<EngineUndo*> steps_;
};

// Mirrors OurEditor with the same width and starting place. QTextDocument records undo steps by
// default, so type() does not ask for them.
class PeerEditor {
 public:
  explicit PeerEditor(const std::string& text) {
    // Liberation Sans has the same character widths as Arial, which the other editor asks for.
    document_.setDefaultFont(QFont("Liberation Sans", 10));
    document_.setTextWidth(kAreaWidth);
    document_.setPlainText(QString::fromStdString(text));
    cursor_ = QTextCursor(&document_);
    cursor_.setPosition(length() / 2);
    findCaret();
  }
  // Qt counts a closing paragraph separator even in an empty document; without it the length
  // compares with pgTextSize.
  int32_t length() const { return document_.characterCount() - 1; }

  void type() {
    for (int i = 0; i < kKeystrokes; ++i) {
      const char letter = typedLetter(i);
      // A break is one character in either editor, so the lengths stay comparable.
      if (letter == '\r')
        cursor_.insertBlock();
      else
        cursor_.insertText(QString(QLatin1Char(letter)));
      findCaret();
    }
  }

 private:
  void findCaret() const {
    const QTextBlock block = cursor_.block();
    // Has to precede the search for the line, which finds lines only in a block that is laid out.
    const QRectF box = document_.documentLayout()->blockBoundingRect(block);  // lays it out
    const QTextLine line = block.layout()->lineForTextPosition(cursor_.positionInBlock());
    must(box.top() + line.y() >= 0 && line.cursorToX(cursor_.positionInBlock()) >= 0);
  }

  QTextDocument document_;
  QTextCursor cursor_;
};

bool typeText() {
  std::string text;
  for (int i = 0; i < kParagraphs; ++i)
    text += "Paragraph " + std::to_string(i) +
            " tells of an order that has left our warehouse this morning, and will arrive on one of the next "
            "days, unless it rains.\r";
  OurEditor ours(text);
  PeerEditor peer(text);
  compare(
      "rich_text_typing", "QTextDocument", [&] { ours.type(); }, [&] { peer.type(); });
  // Holds only if both editors have typed equally often, because each run makes its text longer.
  return ours.length() == peer.length();
}

}  // namespace

int main(int argc, char** argv) {
  // Lets the benchmark run without a display. The 0 keeps a platform that is already set, and the
  // call has to come before QGuiApplication, which reads the variable.
  setenv("QT_QPA_PLATFORM", "offscreen", 0);
  QGuiApplication application(argc, argv);
  keepFreedMemory();
  return importValues() && typeText() ? 0 : 1;
}
