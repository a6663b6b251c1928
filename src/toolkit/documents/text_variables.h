// Replaces variables in lines of text: if "user" is defined, "a ${user} b" is changed to contain
// its value. Only one thread may use this at a time.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

enum trlStatus : int32_t {
  TRL_DEFINED = 0,
  TRL_EMPTY = 11,
  TRL_BAD_INPUT = 92,
  TRL_REPLACED = 125,
};

// Defines a variable. References to the environment such as "$NAME" in the value are replaced.
// Names may have up to 30 characters, values 250, also after this replacement.
trlStatus trl_define_variable(const char16_t* name, const char16_t* value);
// Defines a variable by a text "name value". The result is TRL_DEFINED even if the variable existed
// before.
trlStatus trl_define_variable_line(const char16_t* text);

// Returns null if there is no such variable.
const char16_t* trl_variable_lookup(std::u16string_view name);
// Returns a sorted list of texts "name value".
std::vector<std::u16string> trl_list_variables();

// Replaces the variables in a line. References to unknown names are unchanged. If the result would
// be too long, this is reported with the line's `number`, and the line is unchanged.
void trl_substitute_variables(char16_t (&line)[260], int32_t number);

// Replaces environment variables: "$NAME/x" becomes "/home/x". Unknown variables are replaced by
// nothing, and so is a '$' without a name.
std::u16string expand_env_refs(std::u16string_view text);
// Does the same as expand_env_refs in place. Returns false and leaves the text unchanged if the
// result doesn't fit or if there is a '$' without a name.
bool expand_env_refs_in_place(char16_t* text, int32_t room);
