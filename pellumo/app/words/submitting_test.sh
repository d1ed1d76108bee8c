#!/usr/bin/env bash
# Buttons that submit, against Python's web server and mail reader.
. pellumo/app/testing.sh

PYTHONPATH=pellumo/testing python3 -B pellumo/app/words/submitting_test.py "$program" "$work"
