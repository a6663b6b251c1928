// Takes the (type, name) pairs of functions.inc apart:
//
//   ZEM_PARAMETERS((int, a), (char*, b))   int a, char* b
//   ZEM_ARGUMENTS((int, a), (char*, b))    a, b
//   ZEM_TYPES((int, a), (char*, b))        int, char*
#pragma once

#define ZEM_PARAMETERS(...) ZEM_EACH(ZEM_PARAMETER, __VA_ARGS__)
#define ZEM_ARGUMENTS(...) ZEM_EACH(ZEM_ARGUMENT, __VA_ARGS__)
#define ZEM_TYPES(...) ZEM_EACH(ZEM_TYPE, __VA_ARGS__)

#define ZEM_PARAMETER(type, name) type name
#define ZEM_ARGUMENT(type, name) name
#define ZEM_TYPE(type, name) type

// Applies `macro` to each of the pairs (type, name) that follow it, with commas between the
// results. A macro can't call itself, so ZEM_SCAN scans the text again and again: each scan expands
// one more pair, up to 16.
#define ZEM_EACH(macro, ...) __VA_OPT__(ZEM_SCAN(ZEM_STEP(macro, __VA_ARGS__)))
#define ZEM_STEP(macro, pair, ...) \
  macro pair __VA_OPT__(, ZEM_AGAIN ZEM_PARENTHESES(macro, __VA_ARGS__))
#define ZEM_AGAIN() ZEM_STEP
#define ZEM_PARENTHESES ()
#define ZEM_SCAN(...) ZEM_SCAN4(ZEM_SCAN4(ZEM_SCAN4(ZEM_SCAN4(__VA_ARGS__))))
#define ZEM_SCAN4(...) ZEM_SCAN1(ZEM_SCAN1(ZEM_SCAN1(ZEM_SCAN1(__VA_ARGS__))))
#define ZEM_SCAN1(...) __VA_ARGS__
