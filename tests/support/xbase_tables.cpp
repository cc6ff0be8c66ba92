/*
 * Writes and reads xBase tables by running short Python scripts, and writes index heads byte by
 * byte. Rows travel to the writer in a temporary file, all else as arguments in the order in which
 * the script unpacks them.
 */
#include "support/xbase_tables.h"

#include "support/folder.h"
#include "support/makers/makers.h"

namespace {

// The writer script splits at the same character, so a value may contain line feeds, but neither
// this nor "|".
constexpr char kXBaseRowEnd = '\x1E';

// The first letter of a column's type picks the reader: "ID N(4,0)" gives N, so "1" becomes 1.0.
// Types without a reader stay text.
constexpr char kXBaseWriter[] = R"(
import datetime, dbf, decimal, sys
path, columns, dialect, code_page, rows_path, *deleted = sys.argv[1:]
readers = {'N': float, 'F': float, 'B': float, 'I': int, 'Y': decimal.Decimal, 'L': 'true'.__eq__,
           'D': datetime.date.fromisoformat, 'T': datetime.datetime.fromisoformat,
           'G': bytes.fromhex, 'P': bytes.fromhex}
def value(column, text):
    if text == 'NULL':
        return dbf.Null if column.lower().endswith(' null') else None
    return readers.get(column.split()[1][0], str)(text)
table = dbf.Table(path, columns, dbf_type=dialect, codepage=code_page)
table.open(dbf.READ_WRITE)
for row in open(rows_path, encoding='utf-8', newline='').read().split('\x1e')[:-1]:
    table.append(tuple(map(value, columns.split(';'), row.split('|'))))
for position in deleted:
    dbf.delete(table[int(position)])
table.close()
)";

// Tests for bool before int, because a Python bool is an int too and would come out as 1 or 0.
constexpr char kXBaseReader[] = R"(
import dbfread, decimal, sys
def text(value):
    if value is None: return 'NULL'
    if isinstance(value, bool): return str(value).lower()
    if isinstance(value, (int, float, decimal.Decimal)): return '%.15g' % value
    return value.hex(' ').upper() if isinstance(value, bytes) else str(value)
for row in dbfread.DBF(sys.argv[1]):
    line = '|'.join(text(value) for name, value in row.items() if name != '_NULLFLAGS')
    sys.stdout.buffer.write(line.encode() + b'\n')
)";

}  // namespace

void writeXBaseTable(const std::string& path, const XBaseTable& table) {
  std::string rows;
  // Every row is ended, not just separated, so the script can drop the last piece of its split;
  // without rows that leaves none.
  for (const std::string& row : table.rows) rows += row + kXBaseRowEnd;
  const TestFolder folder;
  writeFile(folder / "rows", rows);

  std::vector<std::string> command = {kSystemPython, "-c",          kXBaseWriter,   path,
                                      table.columns, table.dialect, table.codePage, folder / "rows"};
  // These must come last: the script takes all that follows the rows' path as positions.
  for (const int position : table.deletedRows) command.push_back(std::to_string(position));
  outputOf(command);
}

void writeXBaseIndex(const std::string& path, std::string_view keys) {
  constexpr size_t kKeyLengthOffset = 12, kKeysOffset = 24;
  std::string head(512, '\0');
  head[kKeyLengthOffset] = 24;
  // Up to 488 bytes of keys overwrite zeros and leave the head at 512 bytes; more would lengthen
  // it.
  writeFile(path, head.replace(kKeysOffset, keys.size(), keys));
}

std::string xbaseRowsOf(const std::string& path) {
  return outputOf({kSystemPython, "-c", kXBaseReader, path});
}
