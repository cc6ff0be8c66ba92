/*
 * Turns the text of a cube definition into a Definition, one statement to a line. Line cuts a line
 * into words and recognises keywords; DefinitionReader chooses the statement by the first word and
 * adds its content to the last cube or dimension so far. So the order of the lines carries the
 * structure: a cube, then its measures, dimensions and variables, with the levels behind their
 * dimension. The first fault ends the reading with a Failure that names the line.
 */
#include "plugins/olap/common/cube/definition.h"

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <optional>

#include "framework/base/text.h"
#include "platform/base/text.h"
#include "plugins/database/common/cells/failure.h"

namespace vr::cube {

using cells::Failure;

namespace {

// Limits what loadDefinition takes into memory; a longer file is refused.
constexpr size_t kMostBytesOfDefinition = 1 << 20;
// The hundredth level of a dimension is refused.
constexpr size_t kMostLevels = 99;

// Matched in exactly this spelling, so "Sum" is a bad word. The statements' keywords are as
// strict, while names are compared in any letter case.
constexpr std::pair<std::string_view, Operation> kOperations[] = {
    {"sum", Operation::Sum}, {"count", Operation::Count},     {"min", Operation::Min},
    {"max", Operation::Max}, {"average", Operation::Average},
};

// A message without a text becomes an empty one, so that the fault is still thrown with its line.
std::string messageText(uint32_t id, MessageArguments arguments = {}) {
  return formatMessage(id, arguments).value_or("");
}

// The words of one line. A word in quotes may hold blanks, and is never a keyword. A comment begins where a
// word would.
class Line {
 public:
  // From here on text_ is the unread rest, and it either begins with a word or is empty. Whatever
  // takes something from it must skip the blanks behind, or isAtEnd() and takes() go wrong. It is
  // a view, so the text has to outlive the Line.
  Line(const Definition& definition, std::string_view text, int number)
      : definition_(definition), text_(text), number_(number) {
    skipBlanks();
  }

  bool isAtEnd() const { return text_.empty(); }
  int number() const { return number_; }

  std::string word() {
    if (isAtEnd()) fail(messageText(cubeText::missingWord));
    std::string word;
    if (text_[0] == '"')
      word = quotedWord();
    else {
      // Only blanks end a bare word: item#no is one word. The carriage return counts as a blank,
      // so both kinds of line ends read alike.
      const size_t end = std::min(text_.find_first_of(" \t\r"), text_.size());
      word = text_.substr(0, end);
      text_.remove_prefix(end);
    }
    skipBlanks();
    // Only a pair of quotes with nothing between them gets here, as a bare word has at least one
    // character.
    if (word.empty()) fail(messageText(cubeText::badWord, {""}));
    return word;
  }
  std::string name() { return nameOf(word()); }
  // Kept as written, without nameOf, because tables and columns are looked up by it.
  Place place() { return {word(), number_}; }

  // Takes the keyword if it comes next.
  bool takes(std::string_view keyword) {
    // The keyword must be a whole word: "levels" doesn't begin a level. Quotes are still in text_
    // here, which is why a quoted word never matches.
    const bool isNext =
        text_.starts_with(keyword) &&
        (text_.size() == keyword.size() || text_.find_first_of(" \t\r", keyword.size()) == keyword.size());
    if (!isNext) return false;
    text_.remove_prefix(keyword.size());
    skipBlanks();
    return true;
  }
  void expect(std::string_view keyword) {
    if (!takes(keyword)) refuse();
  }
  // Reports the next word as the bad one. At the end of the line word() fails first, and says that
  // a word is missing.
  [[noreturn]] void refuse() { fail(messageText(cubeText::badWord, {word()})); }
  [[noreturn]] void fail(const std::string& text) const { failAt(definition_, number_, text); }

 private:
  // Two quotes in a row stand for one: "5"" pipe" gives 5" pipe. At the first of the two the loop
  // steps on and adds the second. The word has to close on its own line.
  std::string quotedWord() {
    std::string word;
    for (size_t i = 1; i < text_.size(); ++i) {
      if (text_[i] == '"' && !text_.substr(i + 1).starts_with('"')) {
        text_.remove_prefix(i + 1);
        return word;
      }
      if (text_[i] == '"') ++i;
      word += text_[i];
    }
    fail(messageText(cubeText::openQuote));
  }
  void skipBlanks() {
    // When only blanks are left, the search finds nothing and the whole length is removed.
    text_.remove_prefix(std::min(text_.find_first_not_of(" \t\r"), text_.size()));
    // Dropping the rest makes a comment look like the end of the line to all callers.
    if (text_.starts_with('#')) text_ = {};
  }

  const Definition& definition_;
  std::string_view text_;
  int number_;
};

class DefinitionReader {
 public:
  explicit DefinitionReader(Definition& definition) : definition_(definition) {}

  void read(std::string_view text) {
    dropBeginning(text, kByteOrderMark);
    for (int number = 1; !text.empty(); ++number) {
      const size_t end = std::min(text.find('\n'), text.size());
      Line line(definition_, text.substr(0, end), number);
      if (!line.isAtEnd()) {
        readStatement(line);
        // Whatever a statement leaves unread is a fault, so the readers needn't check for surplus
        // words themselves.
        if (!line.isAtEnd()) line.refuse();
      }
      // A last line without a line break has nothing behind it to skip: with 10 characters left,
      // 10 are removed and not 11.
      text.remove_prefix(std::min(end + 1, text.size()));
      lastLine_ = number;
    }
    require(definition_.database.isGiven(), definition_.title, "database");
    require(!definition_.cubes.empty(), definition_.title, "cube");
    // No further cube follows the last one to have it checked.
    checkCube();
  }

 private:
  void readStatement(Line& line) {
    if (line.takes("database"))
      definition_.database = line.place();
    else if (line.takes("cube"))
      readCube(line);
    else if (line.takes("measure"))
      readMeasure(line);
    else if (line.takes("dimension"))
      readDimension(line, /*isTime=*/false);
    else if (line.takes("time"))
      readDimension(line, /*isTime=*/true);
    else if (line.takes("level"))
      readLevel(line);
    else if (line.takes("variable"))
      readVariable(line);
    else
      line.refuse();
  }

  void readCube(Line& line) {
    // The cube before must be complete by now, since later statements go to the new one.
    checkCube();
    const std::string name = newName(line, definition_.cubes, &CubeDefinition::name);
    line.expect("from");
    definition_.cubes.push_back({.name = name, .facts = line.place()});
  }

  void readMeasure(Line& line) {
    CubeDefinition& cube = currentCube(line, "measure");
    MeasureDefinition measure{.name = newName(line, cube.measures, &MeasureDefinition::name)};
    const std::string word = line.word();
    const auto* operation =
        std::ranges::find(kOperations, word, &std::pair<std::string_view, Operation>::first);
    if (operation == std::end(kOperations)) line.fail(messageText(cubeText::badWord, {word}));
    measure.operation = operation->second;
    // Only a count may do without a column: "measure Orders count" is complete, while "measure
    // Amount sum" fails for want of a word.
    if (measure.operation != Operation::Count || !line.isAtEnd()) measure.column = line.place();
    cube.measures.push_back(std::move(measure));
  }

  void readDimension(Line& line, bool isTime) {
    CubeDefinition& cube = currentCube(line, isTime ? "time" : "dimension");
    // Needs currentCube() before it, as it looks into the last cube without asking whether there
    // is one.
    checkDimension();
    DimensionDefinition dimension{.name = newName(line, cube.dimensions, &DimensionDefinition::name),
                                  .isTime = isTime};
    // Cube adds its measures as a dimension of this name, so another one would make the name
    // ambiguous.
    if (equalInAnyCase(dimension.name, messageText(cubeText::measures)))
      line.fail(messageText(cubeText::nameTwice, {dimension.name}));
    line.expect("from");
    dimension.table = line.place();
    line.expect("key");
    dimension.key = line.place();
    line.expect("by");
    dimension.factKey = line.place();
    cube.dimensions.push_back(std::move(dimension));
  }

  void readLevel(Line& line) {
    if (definition_.cubes.empty() || definition_.cubes.back().dimensions.empty()) misplaced(line, "level");
    if (definition_.cubes.back().dimensions.back().levels.size() == kMostLevels) line.refuse();
    LevelDefinition level{.column = line.place()};
    // Both are optional but keep this order. In "level city order rank alias label" the alias is
    // left unread, and read() refuses it.
    for (const auto& [keyword, place] : {std::pair("alias", &level.alias), std::pair("order", &level.order)})
      if (line.takes(keyword)) *place = line.place();
    definition_.cubes.back().dimensions.back().levels.push_back(std::move(level));
  }

  void readVariable(Line& line) {
    auto& variables = currentCube(line, "variable").variables;
    std::string name = newName(line, variables, &std::pair<std::string, std::string>::first);
    variables.emplace_back(std::move(name), line.name());
  }

  // Names need to differ only within the given list, so two cubes may each have a measure Sales.
  // They are compared after cleaning: Net\Sales and "net sales" clash.
  template <class T>
  std::string newName(Line& line, const std::vector<T>& known, std::string T::*nameOfItem) {
    std::string name = line.name();
    if (std::ranges::any_of(known, [&](const T& item) { return equalInAnyCase(item.*nameOfItem, name); }))
      line.fail(messageText(cubeText::nameTwice, {name}));
    return name;
  }

  CubeDefinition& currentCube(const Line& line, const char* word) {
    if (definition_.cubes.empty()) misplaced(line, word);
    return definition_.cubes.back();
  }
  [[noreturn]] void misplaced(const Line& line, const char* word) {
    line.fail(messageText(cubeText::misplaced, {word}));
  }

  // What lacks something is noticed at the line behind it.
  void checkCube() {
    if (definition_.cubes.empty()) return;
    const CubeDefinition& cube = definition_.cubes.back();
    require(!cube.measures.empty(), cube.name, "measure");
    require(!cube.dimensions.empty(), cube.name, "dimension");
    checkDimension();
  }
  void checkDimension() {
    // Looking at the last dimension is enough, because each one before it was checked when its
    // successor began.
    const auto& dimensions = definition_.cubes.back().dimensions;
    if (!dimensions.empty()) require(!dimensions.back().levels.empty(), dimensions.back().name, "level");
  }
  void require(bool isThere, const std::string& owner, const char* word) {
    if (!isThere) failAt(definition_, lastLine_, messageText(cubeText::incomplete, {owner, word}));
  }

  Definition& definition_;
  int lastLine_ = 0;
};

}  // namespace

void failAt(const Definition& definition, int line, const std::string& text) {
  throw Failure(DriverCode::Failed, cubeText::faultAt, {definition.title, line, text});
}

// Each of these characters becomes one blank. Cube::findMember cleans the names it looks for here
// too, so a change affects the search as well.
std::string nameOf(std::string_view text) {
  std::string name = repairText(text);
  std::ranges::replace_if(
      name, [](char c) { return c == '\t' || c == '\\' || c == '\n' || c == '\r'; }, ' ');
  return name;
}

Definition readDefinition(std::string_view text, std::string path) {
  Definition definition{.path = std::move(path)};
  // Set before the reading starts, since failAt puts the title into its messages.
  definition.title = std::filesystem::path(definition.path).filename().string();
  DefinitionReader(definition).read(text);
  return definition;
}

Definition loadDefinition(const std::string& path) {
  std::ifstream file(path, std::ios::binary);
  std::string text(kMostBytesOfDefinition + 1, '\0');  // Only a longer file fills it before its end.
  // The buffer is one byte longer than the limit, so a file within it meets its end and sets eof.
  // A longer file, or one that didn't open, doesn't, and is refused.
  if (!std::filesystem::is_regular_file(path) || !file.read(text.data(), std::streamsize(text.size())).eof())
    throw Failure(DriverCode::FileNotFound, cubeText::noDefinition, {path});
  // Cuts off the zeros behind what was read, which would otherwise count as text.
  text.resize(size_t(file.gcount()));
  return readDefinition(text, path);
}

}  // namespace vr::cube
