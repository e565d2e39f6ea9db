#!/usr/bin/python3
"""Prints what a screen reader would say: the control that gets the focus, the line of the caret, and notifications."""
import pyatspi


def say(*words):
    print(*(word for word in words if word), flush=True)


def line_of(source):
    try:
        text = source.queryText()
    except NotImplementedError:
        return ""
    return text.getTextAtOffset(text.caretOffset, pyatspi.TEXT_BOUNDARY_LINE_START)[0].strip()


def on_focus(event):
    if event.detail1:
        say(event.source.getRoleName() + ":", event.source.name, line_of(event.source))


def on_caret(event):
    say("caret:", line_of(event.source))


def on_showing(event):
    if event.source.getRole() == pyatspi.ROLE_NOTIFICATION:
        say("notice:", event.source.name)


pyatspi.Registry.registerEventListener(on_focus, "object:state-changed:focused")
pyatspi.Registry.registerEventListener(on_caret, "object:text-caret-moved")
pyatspi.Registry.registerEventListener(on_showing, "object:state-changed:showing")
say("listening")
pyatspi.Registry.start()
