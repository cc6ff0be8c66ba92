#include "plugins/database/common/sql/postgres_dialect.h"

#include "platform/base/text.h"
#include "plugins/database/common/sql/catalog.h"
#include "plugins/database/common/sql/select.h"

namespace vr::sql {
namespace {

std::string likePatternOf(PatternKind kind, std::string_view pattern) {
  const bool hasWildcards = kind == PatternKind::Like;
  std::string like;
  for (size_t i = 0; i < pattern.size(); ++i) {
    if (hasWildcards && (pattern[i] == '*' || pattern[i] == '?')) {
      like += pattern[i] == '*' ? '%' : '_';
      continue;
    }
    if (hasWildcards && pattern[i] == '\\' && i + 1 < pattern.size()) ++i;
    if (std::string_view("%_\\").find(pattern[i]) != pattern.npos) like += '\\';
    like += pattern[i];
  }
  return hasWildcards ? like : like + '%';
}

bool mayBeCut(const ReportValue& text) {
  constexpr uint32_t kMostBytesOfCharacter = 4;
  const uint32_t characters = text.column.characters;
  return text.length > 0 && (characters == 0 || characters * kMostBytesOfCharacter >= text.length);
}

// A field of n bytes holds the first n of a long text, but for the last character that begins among them. The
// pattern finds that one: in hexadecimal, the further bytes of a character begin with 8, 9, a or b.
std::string cutForField(const std::string& text, uint16_t length) {
  const std::string size = std::to_string(length);
  const std::string digits = "encode(substr(convert_to(" + text + ", 'UTF8'), 1, " + size + "), 'hex')";
  const std::string cut =
      "convert_from(decode(regexp_replace(" + digits + ", '[^89ab].([89ab].)*$', ''), 'hex'), 'UTF8')";
  return "(CASE WHEN octet_length(" + text + ") >= " + size + " THEN " + cut + " ELSE " + text +
         " END COLLATE \"default\")";
}

ValueForms plainForms(const std::string& exact, const std::string& compared) {
  return {.exact = exact, .compared = compared, .key = exact, .groupName = exact, .ranked = exact};
}

// A report reads a binary number by its shortest text, and holds 28.94 and 28.939999999999998 alike.
std::string hundredthsOf(const std::string& number) {
  return "CAST(CAST(CAST(" + number + " AS text) AS numeric) * 100 AS float8)";
}

class PostgresDialect final : public Dialect {
 public:
  PostgresDialect(Connection& connection, LetterCase letterCase, const std::string& collation,
                  const std::string& collationOfPatterns)
      : connection_(connection),
        ignoresCase_(letterCase == LetterCase::Ignored),
        collation_(collation),
        collationOfPatterns_(collationOfPatterns) {}

  std::optional<ValueForms> formsOf(const ReportValue& given) override {
    const Column& column = given.column;
    // In GROUP BY and ORDER BY a bare constant would be taken for the number of a column.
    const std::string own = given.sql.starts_with('(') ? "COALESCE" + given.sql : given.sql;
    const std::string value = readableValue(column, own);

    if (IsMemoType(given.type) || IsBinaryType(given.type)) return ValueForms{.exact = value};
    if (IsNumericType(given.type) && column.kind <= ColumnKind::Money) {
      const std::string number = column.isSingle ? numberOfSingle(value) : value;
      ValueForms forms = plainForms(number, number);
      forms.addend = number;
      if (column.kind != ColumnKind::Real) return forms;
      forms.holdsDoubles = true;
      forms.addend = "CAST(" + number + " AS numeric)";
      forms.key = hundredthsOf(number);
      // By its text again: 0.9 / 100 as a binary number is not 0.009.
      forms.held = "CAST(CAST(CAST(" + forms.key + " AS text) AS numeric) * 0.01 AS float8)";
      forms.groupName = "min(" + number + ')';
      return forms;
    }
    if (given.type == FieldType::String && column.kind == ColumnKind::Text) {
      const std::string text = column.isPadded ? "textin(bpcharout(" + value + "))" : value;
      if (collation_.empty()) return ValueForms{.exact = text};
      return textForms(column, mayBeCut(given) ? cutForField(text, given.length) : text);
    }
    if (given.type == FieldType::Boolean && column.kind == ColumnKind::Boolean) {
      ValueForms forms = plainForms(value, value);
      // PostgreSQL has no MIN and MAX of booleans.
      forms.ranked = "CAST(" + value + " AS integer)";
      return forms;
    }
    if (given.type == FieldType::Time && column.kind == ColumnKind::Time)
      return plainForms("CAST(date_trunc('second', " + value + ") AS time)", value);
    if (column.kind != ColumnKind::Date && column.kind != ColumnKind::Timestamp) return {};
    if (given.type != FieldType::Date && given.type != FieldType::DateTime) return {};

    std::string exact = value;
    if (column.kind == ColumnKind::Timestamp)
      exact = given.type == FieldType::Date ? "CAST(" + value + " AS date)"
                                            : "date_trunc('second', " + value + ')';
    ValueForms forms = plainForms(exact, value);
    if (value != own) forms.day = own;
    return forms;
  }

  std::string literal(const Cell& cell) override {
    CellTextRoom room;
    const std::string quoted = connection_.quoteValue(textOf(cell, room));
    switch (cell.kind) {
      case CellKind::Date: return "DATE " + quoted;
      case CellKind::Time: return "TIME " + quoted;
      case CellKind::Timestamp: return "TIMESTAMP " + quoted;
      case CellKind::Text: return folded(quoted);
      default: return quoted;
    }
  }

  std::string matches(const ValueForms& forms, PatternKind kind, std::string_view pattern) override {
    const std::string quoted = connection_.quoteValue(pattern);
    if (ignoresCase_ && kind != PatternKind::Like) {
      const std::string length = "char_length(" + quoted + ')',
                        start = "left(" + forms.exact + ", " + length + ')';
      return "(char_length(" + start + ") = " + length + " AND " + folded(start) + " = " + folded(quoted) +
             ')';
    }
    return inOneCase(forms.exact) + " LIKE " +
           inOneCase(connection_.quoteValue(likePatternOf(kind, pattern)));
  }

 private:
  // Under "C" two texts are equal only when their bytes are, whatever collation their column has.
  std::string folded(const std::string& text) const {
    return (ignoresCase_ ? "lower(" + inPlainLetters(text) + " COLLATE " + quoteName(collation_) + ')'
                         : text) +
           " COLLATE \"C\"";
  }

  // Patterns compare capitals, and several small letters can have the same one.
  std::string inOneCase(const std::string& text) const {
    if (!ignoresCase_) return text + " COLLATE \"C\"";
    return "lower(translate(" + text + ", 'Σςµϐϵϑϰϖϱϕıſİ', 'σσμβεθκπρφis\uE130') COLLATE " +
           quoteName(collationOfPatterns_) + ") COLLATE \"C\"";
  }

  // To a report that ignores letter case, "m²" is "m2", and so are all forms of a character, but for some
  // like "ſ", and those of texts with Asian characters or wide forms. Invisible characters don't count. "İ"
  // has no small form, unless the user's region is Turkish. Private characters keep apart what is not the
  // same.
  std::string inPlainLetters(const std::string& text) const {
    const bool isTurkish = collation_ != collationOfPatterns_;
    std::string letters = isTurkish ? "Σς" : "Σςİ", replacements = isTurkish ? "σσ" : "σσ\uE130";
    for (const char32_t zero : {0x660, 0x6F0, 0x966, 0x9E6, 0xE50})  // Arabic, Persian, Hindi, Bengali, Thai
      for (char digit = 0; digit < 10; ++digit) {
        appendCharacter(letters, zero + char32_t(digit));
        replacements += char('0' + digit);
      }
    letters += "\u00AD\u200B\u200C\u200D\u200E\u200F\u2060";  // The invisible ones have no replacement.
    // Most texts have plain letters only. To see that takes a tenth of the time.
    const std::string plain =
        "'^[\\u0001-\\u007f\\u00c0-\\u012f\\u0134-\\u013e\\u0141-\\u0148\\u014a-\\u017e]*$'";
    const std::string asianOrWide = "'[\\u3000-\\u3fff\\uf000-\\uffff]'", is = " COLLATE \"C\" ~ ";
    return "(CASE WHEN " + text + is + plain + " THEN " + text + " WHEN " + text + is + asianOrWide +
           " THEN normalize(" + text + ") ELSE translate(normalize(translate(" + text +
           ", 'ſẛᵌⵯ', '\uE131\uE132\uE133\uE134'), NFKC), '" + letters + "', '" + replacements + "') END)";
  }

  ValueForms textForms(const Column& column, const std::string& text) const {
    std::vector<std::string> characters;
    for (const int code : kWhiteSpaceCodes) characters.push_back("chr(" + std::to_string(code) + ')');
    // A COLLATE clause hides from the planner how wide a column is. It then sorts rows that it could hash.
    const std::string key = column.equalsByBytes && !ignoresCase_ ? text : folded(text);
    return {.exact = text,
            .compared = folded("rtrim(" + text + ", " + joined(characters, " || ") + ')'),
            .key = key,
            .groupName = ignoresCase_ ? "min(" + text + " COLLATE \"C\")" : key};
  }

  Connection& connection_;
  const bool ignoresCase_;
  const std::string collation_, collationOfPatterns_;
};

}  // namespace

std::unique_ptr<Dialect> postgresDialect(Connection& connection, LetterCase letterCase,
                                         const std::string& collation,
                                         const std::string& collationOfPatterns) {
  return std::make_unique<PostgresDialect>(connection, letterCase, collation, collationOfPatterns);
}

}  // namespace vr::sql
