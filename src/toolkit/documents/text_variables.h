// Replaces variables in lines of text: if "user" is defined, "a ${user} b" is changed to contain
// its value. Only one thread may use this at a time. Only programs outside the repository use this
// header.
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

// Defines a variable. Environment variables in the value, such as "$NAME", are replaced by their
// values. The name may have up to 30 characters, the value up to 250, also after this replacement.
// Returns TRL_DEFINED for a new variable, TRL_REPLACED if it existed before, and TRL_BAD_INPUT if a
// text is null or too long.
trlStatus trl_define_variable(const char16_t* name, const char16_t* value);
// Defines a variable by a text "name value". Returns TRL_DEFINED on success, even if the variable
// existed before.
trlStatus trl_define_variable_line(const char16_t* text);

// Returns the value of a variable, or null if there is no such variable.
const char16_t* trl_variable_lookup(std::u16string_view name);
// Returns all variables as texts "name value", sorted.
std::vector<std::u16string> trl_list_variables();

// Replaces each variable in a line, such as ${user}, by its value. Unknown names are left
// unchanged. If the result would be too long, this is reported together with `number`, the line's
// number in its file, and the line is left unchanged.
void trl_substitute_variables(char16_t (&line)[260], int32_t number);

// Replaces environment variables: "$NAME/x" becomes "/home/x". Unknown variables are replaced by
// nothing, and so is a '$' without a name.
std::u16string expand_env_refs(std::u16string_view text);
// Replaces environment variables in a text in place: "$NAME/x" becomes "/home/x". Returns false and
// leaves the text unchanged if the result needs more than `room` characters, or if there is a '$'
// without a name.
bool expand_env_refs_in_place(char16_t* text, int32_t room);
