"""Stands for the vendor that a build talks to. It lives until somebody ends it."""

import signal

signal.pause()
