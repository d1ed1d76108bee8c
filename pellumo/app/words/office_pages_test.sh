#!/usr/bin/env bash
. pellumo/app/testing.sh

/usr/bin/python3 -B pellumo/app/words/office_pages.py "$program" "$work" 4600 300 || fail "pages are told in another order"

finish
