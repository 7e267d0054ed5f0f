! Writes the results of a block of nodes and elements, and reads them back: as written, in the other byte order, and
! with compressed records.
program result_file
  implicit none
  integer, parameter :: edge = 20, nodes = edge**3, elements = (edge - 1)**3, dofs = 3, unit = 11, messages = 6
  character(*), parameter :: names(4) = [character(24) :: 'rundak-written.rst', 'rundak-big-endian.rst', &
                                         'rundak-compressed.rst', 'rundak-both.rst']
  integer :: i

  do i = 1, size(names)
    call remove(names(i))
  end do
  call write_results(names(1))
  call copy(names(1), names(2), .true., .false.)
  call copy(names(1), names(3), .false., .true.)
  call copy(names(1), names(4), .true., .true.)
  do i = 1, size(names)
    call read_results(names(i))
    print '(3a)', 'read ', trim(names(i)), ': as written'
    call remove(names(i))
  end do

contains

  subroutine check(holds, what)
    logical, intent(in) :: holds
    character(*), intent(in) :: what
    if (.not. holds) then
      print '(2a)', 'wrong: ', what
      error stop 1
    end if
  end subroutine

  subroutine remove(name)
    character(*), intent(in) :: name
    open (99, file=name)
    close (99, status='delete')
  end subroutine

  ! Node numbers leave gaps, so that numbers and positions differ.
  integer function node_number(position)
    integer, intent(in) :: position
    node_number = 3*position + 1
  end function

  function displacement(position) result(values)
    integer, intent(in) :: position
    real(8) :: values(dofs)
    values = [0.5d0*mod(position, 7), -1.25d0, 3d0*position]
  end function

  function corners(element) result(numbers)
    integer, intent(in) :: element
    integer :: numbers(8), first
    first = 1 + mod(element - 1, edge - 1) + edge*mod((element - 1)/(edge - 1), edge - 1) &
            + edge**2*((element - 1)/(edge - 1)**2)
    numbers = first + [0, 1, edge + 1, edge, edge**2, edge**2 + 1, edge**2 + edge + 1, edge**2 + edge]
    numbers = 3*numbers + 1
  end function

  subroutine write_results(name)
    character(*), intent(in) :: name
    integer(8), external :: reswrbegin, reswrend
    integer :: i, set
    character(80) :: titles(5)
    real(8) :: item(4)
    titles = [character(80) :: 'Block under load', 'second title', 'third', 'fourth', 'fifth']
    call check(reswrbegin(unit, messages, name, len_trim(name), titles(1:2), 'block   ', 7, dofs, [1, 2, 3], 42, &
                          node_number(nodes), nodes, elements, elements, 2) == 0, 'creating the file')
    call reswrgeombegin(1, 0, 2, 0, 1, 0)
    call reswrtypebegin()
    call reswrtype(1, [(i, i=1, 200)])
    call reswrtypeend()
    call reswrrealbegin()
    call reswrreal(2, 3, [1.5d0, 2.5d0, 3.5d0])
    call reswrrealend()
    call reswrcsysbegin()
    call reswrcsys(1, [(0.5d0*i, i=1, 24)])
    call reswrcsysend()
    call reswrnodebegin()
    do i = 1, nodes
      call reswrnode(node_number(i), [1d0*mod(i, edge), 2d0*i, 0.1d0, 0d0, 0d0, 90d0])
    end do
    call reswrnodeend()
    call reswrelembegin()
    do i = 1, elements
      call reswrelem(i, 8, corners(i), [1, 1, 1, 0, 0, 0, 0, 0, 0, i])
    end do
    call reswrelemend()
    call reswrgeomend()
    do set = 1, 2
      call reswrsolbegin(1, set, set, 0.25d0*set, titles, 'UX  UY  UZ  ')
      call reswrdispbegin()
      do i = 1, nodes
        call reswrdisp(node_number(i), set*displacement(i))
      end do
      call reswrdispend()
      call reswrrforbegin(2)
      call reswrrfor(node_number(5), 2, 12.5d0*set)
      call reswrrfor(node_number(6), 3, -1d0)
      call reswrrforend()
      call reswrbcbegin(1, 1)
      call reswrfixbegin(1)
      call reswrfix(node_number(9), 1, [1d0, 2d0, 3d0, 4d0])
      call reswrfixend()
      call reswrforcbegin(1)
      call reswrforc(node_number(8), 2, [5d0, 6d0, 7d0, 8d0])
      call reswrforcend()
      call reswrbcend()
      call reswreresbegin()
      item = [1d0, 2d0, 3d0, 4d0]
      call reswrestrbegin(17)
      call reswrestr(2, 4, set*item)
      call reswrestr(3, 4, 0*item)
      call reswrestrend()
      call reswreresend()
      call reswrsolend()
    end do
    call check(reswrend() == 0, 'ending the file')
  end subroutine

  ! Copies all records to the same positions of a new file.
  subroutine copy(from, to, big_endian, compressed)
    character(*), intent(in) :: from, to
    logical, intent(in) :: big_endian, compressed
    integer, parameter :: page = 16384, integer_records = 1, mode = 16, length = 8
    integer, external :: binset
    integer(8), external :: biniqr8
    integer, allocatable :: source(:), target(:), words(:)
    integer :: n, kind, slot, compressed_records
    integer(8) :: position, start, ending
    allocate (source(4*page), target(page), words(1000000))
    compressed_records = 0
    call binini(messages)
    call check(binset(1, unit, 1, 1, page, 4, from, 0, 0, source) == 0, 'opening the source')
    call check(binset(2, unit + 1, 2, 1, page, 1, to, 0, 0, target) == 0, 'creating the copy')
    if (big_endian) call bininf(2, mode, 0)
    ending = biniqr8(1, length)
    position = 0
    do while (position < ending)
      start = position
      n = size(words)
      call binrd8(1, position, n, words, kind, source)
      call check(position > start, 'reading a record to copy')
      if (compressed .and. kind == 0 .and. n > 1000) then
        call write_compressed(start, words(1:n), big_endian, target)
        compressed_records = compressed_records + 1
      else
        call binwrt8(2, start, n, words, kind, target)
        call check(start == position, 'records of equal length')
      end if
    end do
    call check(compressed_records == merge(2, 0, compressed), 'compressing the displacements')
    slot = 1
    call binclo(slot, 'KEEP', source)
    slot = 2
    call binclo(slot, 'KEEP', target)
  end subroutine

  subroutine write_compressed(start, words, big_endian, work)
    integer(8), intent(in) :: start
    integer, intent(inout) :: words(:), work(:)
    logical, intent(in) :: big_endian
    integer, external :: zlib_compress2, binout
    integer, allocatable :: record(:)
    integer :: bytes, n, ends(2)
    allocate (record(size(words) + 3), source=0)
    if (big_endian) call exindp(1, words, words, size(words)/2)
    bytes = 4*size(words)
    call check(zlib_compress2(record(3), bytes, words, 4*size(words), 6) == 0, 'compressing')
    n = (bytes + 3)/4
    call check(n < size(words)/2, 'compression saves room')
    ends = [n, ishft(1, 29)]
    if (big_endian) call exinit(1, ends, ends, 2)
    record(1:2) = ends
    record(n + 3) = ends(1)
    call check(binout(2, start, int(n + 3, 8), record, work) == 0, 'writing a compressed record')
  end subroutine

  subroutine read_results(name)
    character(*), intent(in) :: name
    integer, external :: resrdbegin, resrdgeombegin
    character(80) :: titles(2)
    character(32) :: title
    integer :: n(9), list(32), counts(4), status
    status = resrdbegin(unit, messages, name, len_trim(name), titles, title, n(1), n(2), list, n(3), n(4), n(5), n(6), &
                        n(7), n(8), n(9))
    call check(status == 0, 'opening '//name)
    call check(titles(1) == 'Block under load' .and. title == 'block', 'titles')
    call check(all(n == [7, dofs, 42, node_number(nodes), nodes, elements, elements, 2, 2]), 'counts')
    call check(all(list(1:dofs) == [1, 2, 3]), 'degrees of freedom')
    status = resrdgeombegin(counts(1), counts(2), counts(3), counts(4))
    call check(status == nodes .and. all(counts == [1, 2, 1, nodes]), 'counts of the geometry')
    call read_tables()
    call read_mesh()
    call resrdgeomend()
    call read_set()
    call resrdend()
  end subroutine

  subroutine read_tables()
    integer, external :: resrdtype, resrdreal, resrdcsys
    integer :: n, longest, record(200)
    real(8) :: values(24)
    call resrdtypebegin(n)
    call check(n == 1, 'number of element types')
    n = resrdtype(1, record)
    call check(n == 200 .and. record(200) == 200, 'element type')
    call resrdtypeend()
    call resrdrealbegin(n, longest)
    call check(n == 1 .and. longest == 3, 'reals')
    call check(resrdreal(1, values) == 0, 'reals that were not written')
    n = resrdreal(2, values)
    call check(n == 3 .and. values(3) == 3.5d0, 'reals of entry 2')
    call resrdrealend()
    call resrdcsysbegin(n)
    n = resrdcsys(1, values)
    call check(n == 24 .and. values(24) == 12d0, 'coordinate system')
    call resrdcsysend()
  end subroutine

  subroutine read_mesh()
    integer, external :: resrdnode, resrdelem
    integer :: i, n, numbers(20), attributes(10)
    real(8) :: values(6)
    call resrdnodebegin()
    do i = 1, nodes
      n = resrdnode(i, values)
      call check(n == node_number(i) .and. values(2) == 2d0*i .and. values(6) == 90d0, 'node')
    end do
    call resrdnodeend()
    call resrdelembegin()
    do i = 1, elements
      n = resrdelem(i, numbers, attributes)
      call check(n == 8 .and. all(numbers(1:8) == corners(i)) .and. attributes(9) == i, 'element')
    end do
    call resrdelemend()
  end subroutine

  subroutine read_set()
    integer, external :: resrdsolbegin, resrddisp, resrdrfor, resrdfix, resrdforc, resrdestrbegin, resrdestr
    character(80) :: titles(5)
    character(4) :: labels(dofs)
    integer :: i, n, step, substep, cumulative, header(40)
    real(8) :: values(4), value
    value = 0.3d0 ! selects the first set at or after this time
    n = resrdsolbegin(3, step, substep, cumulative, 0, value, titles, labels)
    call check(n == 0 .and. value == 0.5d0 .and. substep == 2, 'finding a set by its time')
    call check(titles(5) == 'fifth' .and. labels(3) == 'UZ', 'texts of the set')
    call resrddispbegin()
    do i = 1, nodes
      n = resrddisp(node_number(i), values)
      call check(n == dofs .and. all(values(1:dofs) == 2*displacement(i)), 'displacement')
    end do
    call check(resrddisp(2, values) == 0, 'displacement of a node that is not there')
    call resrddispend()
    call resrdrforbegin(n)
    call check(n == 2, 'number of reactions')
    n = resrdrfor(node_number(5), 2, value)
    call check(n == 1 .and. value == 25d0, 'reaction')
    call resrdrforend()
    call resrdbcbegin(header)
    call resrdfixbegin(header, n)
    n = resrdfix(node_number(9), 1, values)
    call check(n == 4 .and. values(4) == 4d0, 'constraint')
    call resrdfixend()
    call resrdforcbegin(header, n)
    n = resrdforc(node_number(8), 2, values)
    call check(n == 4 .and. values(1) == 5d0, 'force')
    call resrdforcend()
    call resrderesbegin()
    call check(resrdestrbegin(16) == 1, 'an element without results')
    call check(resrdestrbegin(17) == 0, 'an element with results')
    call check(resrdestr(1, values) == 0, 'an item that is not there')
    n = resrdestr(2, values)
    call check(n == 4 .and. values(4) == 8d0, 'values of an element')
    n = resrdestr(3, values)
    call check(n == 4 .and. all(values == 0), 'zeros of an element')
    call resrderesend()
    call resrdsolend()
  end subroutine
end program
