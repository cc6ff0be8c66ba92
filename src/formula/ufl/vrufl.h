/* For authors of user function libraries, in C or C++. It needs no other header of Vantrel Reports.
 *
 * A library is a shared object named k7n*.so or k7w*.so. It lies beside libvrdsgnrt.so, or in a folder that
 * the machine's owner lists under "LibraryFolders". It exports the functions at the end of this file, and
 * declares each of its own by a text:
 *
 *   string Greeting(string, date)
 *   range(date) WeekOf(date)
 *   currency Total(array(number=>currency))
 *   number NextTicket
 *
 * The types are number, currency, boolean, date, time, dateTime and string; each also as array(...), and all
 * but boolean as range(...) and rangeArray(...). A parameter number=>currency takes both, and gets currency.
 * There are at most 50 parameters. Formulas see a function when it also has a template and an example.
 *
 * Texts are in code page 1252, and end with a zero. All memory that a function is given belongs to the caller
 * and is gone after the call; all that a library hands out stays its own, except where it says otherwise.
 */
#ifndef VRUFL_H
#define VRUFL_H

#include <stdint.h>

#ifdef __cplusplus
extern "C" {
#endif

enum { UFVersionOld = 0x0100, UFVersion5 = 0x0500 }; /* of the names k7n* and k7w* */
enum { UFMaxParameters = 50, UFMaxElements = 1000, UFTextRoom = 255, UFMarkedTextRoom = 1024 };

/* What functions answer. */
enum {
  UFOk = 0,
  UFUserError = -1, /* UFErrorRecovery tells what it was */
  UFOutOfMemory = 1,
  UFStringTooLong = 2,
  UFDivisionByZero = 3,
  UFBadArraySubscript = 4,
  UFBadStringSubscript = 5
};

/* Types of parameters:     plain  range  array  rangeArray
 *                number      1      8     15      29
 *                currency    2      9     16      30
 *                boolean     5            19
 *                date        6     13     20      32
 *                time       23     25     27      33
 *                dateTime   24     26     28      34
 *                string      7     14     21      35
 */

/* The flags of a range. */
enum { UFUpperExcluded = 1, UFLowerExcluded = 2, UFNoUpper = 4, UFNoLower = 8 };

#pragma pack(push, 1)

typedef struct UFDateTime {
  int32_t day, seconds;
} UFDateTime;

/* Numbers and currency amounts hold 100 times the amount. Dates are day numbers, of which 2415018 is
 * 1899-12-30; times are seconds since midnight; -1 is none of either. A range is its lower and its upper
 * bound, also among the elements of an array. */
typedef union UFValue {
  double number;
  uint16_t boolean;
  int32_t date, time;
  UFDateTime dateTime;
  char* text;

  double numberRange[2];
  int32_t dateRange[2], timeRange[2];
  UFDateTime dateTimeRange[2];
  char* textRange[2];

  double* numbers;
  uint16_t* booleans;
  int32_t *dates, *times;
  UFDateTime* dateTimes;
  char** texts;
} UFValue;

/* ---- Calls */

typedef struct UFParameter {
  uint16_t structSize;
  struct UFParameter* next;
  uint16_t elementCount; /* of an array */
  int32_t type;
  UFValue value;       /* each text has UFTextRoom bytes */
  uint8_t* rangeFlags; /* one for a range, one for each element of an array of them */
} UFParameter;

/* The room for texts, elements and flags of the result is there already: fill it, and leave the pointers. */
typedef struct UFParameterBlock {
  uint16_t structSize;
  UFValue result;
  uint16_t elementCount;  /* of an array: how many there is room for; set it to how many there are */
  uint16_t functionIndex; /* the caller's own number for the function */
  uint32_t reserved;      /* 0 */
  UFParameter* parameters;
  void* job;           /* see UFStartJob */
  uint8_t* rangeFlags; /* of the result */
} UFParameterBlock;

typedef int32_t (*UFFunction)(UFParameterBlock*);

/* ---- How large a result can be */

enum { UFValueKnown = 0, UFValueUnknown = 3 };

typedef struct UFArgument { /* as the compiler knows it */
  uint16_t structSize;
  struct UFArgument* next;
  uint16_t textLength; /* of a string: the most that it can have, with its zero */
  int32_t state;       /* UFValueKnown for a constant that is no array */
  int32_t type;
  UFValue value;
  uint8_t* rangeFlags; /* here bits 0 and 1 say that the bound is included */
} UFArgument;

/* It is asked while compiling for results with texts, and before each call for results that are arrays. */
enum { UFWhileCompiling = 0, UFBeforeCall = 1 };

typedef struct UFSizeQuery {
  uint16_t structSize;
  int32_t when;
  uint16_t elementCount;   /* the answers; they begin as UFMaxElements */
  uint16_t textLength;     /* and UFTextRoom, which counts the zero */
  UFArgument* arguments;   /* UFWhileCompiling */
  UFParameter* parameters; /* UFBeforeCall */
} UFSizeQuery;

typedef int32_t (*UFSizeFunction)(UFSizeQuery*);

/* ---- Lists. Each ends with a null text. */

typedef struct UFDefinition {
  const char* text;
  UFFunction function;
  UFSizeFunction resultSize; /* may be null */
} UFDefinition;

typedef struct UFDefinitions {
  uint16_t structSize;
  const UFDefinition* entries;
} UFDefinitions;

typedef struct UF5Definition {
  const char* text;
  UFFunction function;
  UFSizeFunction resultSize;
  uint16_t printTime;  /* it can be evaluated only while records are printed */
  uint16_t keepsState; /* between calls: see UF5SaveState */
} UF5Definition;

typedef struct UF5Definitions {
  uint16_t structSize;
  const UF5Definition* entries;
} UF5Definitions;

/* A template is what the editor inserts: the function's name as it is declared, then "(" or "!". The example
 * in the same place is what it lists. */
typedef struct UFTexts {
  uint16_t structSize;
  const char* const* texts;
} UFTexts;

#pragma pack(pop)

/* ---- What a library exports. Of two forms one is enough; the later one counts. */

int32_t UFInitialize(void);
int32_t UF5Initialize(int32_t version);
int32_t UFTerminate(void);
uint16_t UFGetVersion(void); /* UFVersionOld or UFVersion5 */
const UFDefinitions* UFGetFunctionDefStrings(void);
const UF5Definitions* UF5GetFunctionDefStrings(void);
const UFTexts* UFGetFunctionTemplates(void);
const UFTexts* UFGetFunctionExamples(void);
const char* UFErrorRecovery(UFParameterBlock*, int32_t code); /* the code is always UFUserError */

/* May be missing. Where it answers 1, a text that code page 1252 lacks is not cut down to question marks: it
 * comes in UTF-8 behind a byte order mark, and may go back so. Each text has UFMarkedTextRoom bytes then. */
int32_t UFTakesMarkedTexts(void);

/* A job is the work on one set of a report's records, for as long as the report has them. Its value only
 * tells jobs apart: libraries must not read at that address. Each hears that a job starts, but that it ends
 * only while formulas use a function of any library. */
void UFStartJob(void* job);
void UFEndJob(void* job);

/* May be missing. A state is copied at once, and may be stored in a report: what comes back is not to be
 * trusted. */
int32_t UF5SaveState(void* job, const void** state, uint32_t* size);
int32_t UF5RestoreState(void* job, const void* state); /* null for one of size 0 */

/* The one export of vrxlat32.so, which spells amounts for ToWords. Ours writes English; another language
 * takes a library of that name in its place. The amount is not scaled. The text comes from malloc, and the
 * caller frees it; null, when there are no words, leaves the formula without a value. One with letters that
 * code page 1252 lacks is in UTF-8, behind a byte order mark. */
char* TranslateNumberToWords(double amount, int32_t decimals);

#ifdef __cplusplus
}
#endif

#endif
