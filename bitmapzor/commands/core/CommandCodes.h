#pragma once

// The numbers that commands, their manager and their frame exchange.

/// Commands may add failures of their own; those are passed on unchanged.
enum CommandResult : int {
    COMMAND_DONE = 0,       ///< opened, applied or validated
    COMMAND_STAYS_OPEN = 1, ///< the current command would not close
    COMMAND_UNKNOWN = 2,    ///< no command has that id
    COMMAND_REFUSED = 4,    ///< the frame forbade applying it
    COMMAND_DIALOG_FAILED = 5,
    COMMAND_NOT_IMPLEMENTED = 7,
    COMMAND_JUST_OPENED = 9,
    COMMAND_NONE = 10,      ///< no command was given
    COMMAND_CANCELLED = 11, ///< closed without being applied
};

/// How a command is asked to end.
enum CommandValidation : int {
    VALIDATION_APPLY = 1,
    VALIDATION_CANCEL = 2,
    VALIDATION_ASK_YES_NO_CANCEL = 3,
    VALIDATION_ASK_YES_NO = 4,
    VALIDATION_CLOSE = 5, ///< the command has no say
};

enum DialogValidation : int { DIALOG_VALIDATE = 1, DIALOG_CANCEL = 2 };

enum CommandDialogMode : unsigned {
    DIALOG_MODAL = 0x1,
    DIALOG_VALIDATES_ITSELF = 0x2, ///< OK ends this dialog only, not the command
    DIALOG_CANCELS_ITSELF = 0x4,   ///< the same for Cancel
    DIALOG_OPTIONS_PANEL = 0x8,    ///< toggled by the O key, and shown again if it was showing when the command closed
};

enum CommandOpenFlags : unsigned {
    OPEN_WITH_DIALOG = 0x01,
    OPEN_APPLY = 0x02,    ///< at once, without a dialog
    OPEN_VOLATILE = 0x04, ///< on top of the current tool, until another command opens
    OPEN_STACKED = 0x08,  ///< on top of the current command
    OPEN_ONLY = 0x10,     ///< becomes current but is not run
    OPEN_AGAIN = 0x20,    ///< even when it is current
};

/// Bits above these are the subclasses' own.
enum CommandState : unsigned {
    STATE_ENABLED = 0x2,
    STATE_SHORTCUT_ENABLED = 0x4,
    STATE_CHECKED = 0x8,
    STATE_MODAL = 0x10,             ///< a modal dialog of the command is open
    STATE_POPUP_MENU = 0x20,        ///< the menu item opens a submenu, which `OnPopupMenu` supplies
    STATE_APPLIED = 0x100,          ///< the last apply succeeded
    STATE_CANCELS_CURRENT = 0x1000, ///< opening it cancels the current command unasked
    STATE_NAME_CHANGES = 0x2000,
    STATE_VIEW = 0x4000,         ///< does not change the document
    STATE_REMEMBERED = 0x8000,   ///< run again when the frame next opens
    STATE_STAYS_BELOW = 0x10000, ///< other commands open on top of it
};

/// The keys that a command understands.
enum CommandOptions : unsigned {
    OPTION_BACKSPACE = 0x1,  ///< goes back one step
    OPTION_RETURN = 0x2,     ///< validates
    OPTION_ESCAPE = 0x4,     ///< cancels
    OPTION_DIALOG = 0x10000, ///< O, or Shift with the shortcut, opens the options
};

/// What a command consumes and produces; other bits are the subclasses' own.
enum CommandDataFormat : unsigned { COMMAND_DATA_IMAGE = 1, COMMAND_DATA_SCENE = 2 };

enum HelpInfo : int {
    HELP_DESCRIPTION = 1,
    HELP_TOOLTIP = 2, ///< name, shortcuts, description and keys
    HELP_MENU = 3,    ///< name, shortcuts and description
    HELP_DETAILS = 4, ///< a second description, for the status bar
    HELP_KEYS = 5,    ///< keys and mouse actions with their effect
    HELP_INFO = 6,    ///< for the status bar's information pane
    HELP_PARAMETERS = 7,
    HELP_DOCUMENT = 8, ///< what the status bar tells of the document
};

/// Under a script mode no undo step is recorded.
enum CommandScriptMode : int {
    SCRIPT_NONE = 0,
    SCRIPT_PARAMETERS = 1, ///< dialogs collect parameters, but nothing is applied
    SCRIPT_APPLY = 2,
};

/// What is held down during a mouse event.
enum MouseKeyFlags : unsigned {
    MK_LBUTTON = 0x1,
    MK_RBUTTON = 0x2,
    MK_SHIFT = 0x4,
    MK_CONTROL = 0x8,
    MK_MBUTTON = 0x10
};
