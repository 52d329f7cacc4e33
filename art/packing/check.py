#!/usr/bin/python3
"""Checks that the committed models are packed. Prints which are not and ends with 1 then. Needs numpy alone."""
import sys

import pack

sys.exit(pack.main(['--check']))
