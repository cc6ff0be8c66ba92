// What user function libraries can ask about the members of a report's cubes. `key` is the job for which a
// function is called (vrufl.h). Texts are in code page 1252, or if it lacks some of their letters, in UTF-8
// behind a byte order mark. Any thread may call these; they answer for that job's report, or else for the
// reads of their own thread, and call no server.
//
// Each answers 0 when there is no cube, or none that it knows has the member. Otherwise it answers 1;
// for a key that belongs to another read, the result is then only the initial value: null, -1, or 0 for the
// two flags. A text that is not null must go back to DeleteUFLString.
#pragma once
#include <cstdint>

#pragma GCC visibility push(default)
extern "C" {

// Operators by which members are summed up: 0 "+", 1 "-", 2 "*", 3 "/", 4 "%", 5 "~".
int32_t GetUFLConsolidationType(const void* key, const char* member, int16_t* operation);
// Generations count from the top, beginning with 1. Levels count from below: a member without children has 0.
int32_t GetUFLGeneration(const void* key, const char* member, int16_t* generation);
int32_t GetUFLLevel(const void* key, const char* member, int16_t* level);
int32_t GetUFLExpenseReporting(const void* key, const char* member, int16_t* flag);
int32_t GetUFLSharedMember(const void* key, const char* member, int16_t* flag);

// The member itself in its own generation, and its name with " aggregate" behind it in a deeper one. An
// unknown member answers 1 here too, with null. For another read's key the result is left alone.
int32_t GetUFLAncestor(const void* key, const char* member, int16_t generation, char** ancestor);
int32_t GetUFLEssbaseAlias(const void* key, const char* member, const char* unused, char** alias);
int32_t GetUFLNativeName(const void* key, const char* alias, char** name);
int32_t GetUFLTag(const void* key, const char* member, char** tag);  // that of its dimension
int32_t GetUFLFormula(const void* key, const char* member, char** formula);
int32_t GetUFLUDA(const void* key, const char* member, char** attributes);

int32_t DeleteUFLString(char** text);  // The pointer becomes null. Answers 1.

}  // extern "C"
#pragma GCC visibility pop
