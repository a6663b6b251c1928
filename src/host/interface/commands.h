// Options, messages, macros and the plug-in's commands.
#ifndef ZEM_COMMANDS_H
#define ZEM_COMMANDS_H

#include "host/interface/common.h"

using ZemCommandAction = int (*)(int command, void* data);

#endif
#ifdef ZEM_FUNCTION

ZEM_FUNCTION(ZemConfigoptGet, (const char16_t*, option), (char16_t*, value))
ZEM_FUNCTION(ZemConfigoptSet, (const char16_t*, option), (const char16_t*, value))
ZEM_FUNCTION(ZemTrailfileCommentWrite, (const char16_t*, comment))
ZEM_FUNCTION(ZemMacroLoad, (const char16_t*, macro))
ZEM_FUNCTION(ZemMessageStringRead, (int, capacity), (char16_t*, text))
// Shows the user the message with this key from the message file. If the key contains "%0s",
// `value` takes the place of "%0s" in the message. For any other key, `value` must be the directory
// of the message file.
ZEM_FUNCTION_WITH_MESSAGE_DIR(ZemMessageDisplay, (const char16_t*, messageFile), (const char*, key),
                              (const char*, value))
ZEM_FUNCTION(ZemCmdActionAdd, (const char*, name), (ZemCommandAction, action), (int, priority),
             (const void*, access), (int, inInactive), (int, inAccessory), (int*, command))
ZEM_FUNCTION_WITH_MESSAGE_DIR(ZemMenubarmenuPushbuttonAdd, (const char*, menu),
                              (const char*, button), (const char*, label), (const char*, help),
                              (const char*, neighbour), (int, after), (int, command),
                              (const char16_t*, messageFile))
ZEM_FUNCTION_WITH_MESSAGE_DIR(ZemCmdDesignate, (int, command), (const char*, label),
                              (const char*, help), (const char*, description),
                              (const char16_t*, messageFile))
ZEM_FUNCTION(ZemRibbonDefinitionfileLoad, (const char16_t*, file))

#endif
